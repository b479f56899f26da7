export function holdSplash(): void {}

export function hideSplash(): void {}
