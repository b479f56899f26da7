export const unstored: Readonly<Record<string, string>> = {};
