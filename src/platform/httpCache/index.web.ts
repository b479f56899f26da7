export const noStoreHeaders: Readonly<Record<string, string>> = {};
