/**
 * Escapes an address that contains names as people type them ("客户 #1.pdf"): characters that would end the path,
 * and those that the phone doesn't accept in any address ("合同[1].pdf"). What is already escaped stays as it is.
 */
export function escapeAddress(uri: string): string {
  if (!uri.startsWith('file:')) return uri;
  return uri.replace(/%(?![0-9a-f]{2})/gi, '%25').replace(/[?#[\]|]/g, encodeURIComponent);
}

/** Returns the names along the path, from the root to the file or folder. */
export function pathOf(uri: string): string[] {
  if (!uri.startsWith('file:///')) throw new Error(`Not the address of a file: ${uri}`);
  const names = escapeAddress(uri).split('/').slice(3);
  return names.filter(Boolean).map(decodeURIComponent);
}

export const fileNameOf = (uri: string): string => pathOf(uri).at(-1) ?? '';
