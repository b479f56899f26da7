export const textOf = (bytes: Uint8Array): string => new TextDecoder().decode(bytes);
