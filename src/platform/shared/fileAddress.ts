/**
 * Addresses are put together from names as people type them ("客户 #1.pdf"): what would end the path, and what the
 * phone accepts in no address ("合同[1].pdf"), is escaped. Everything else may stand as it is, escaped or not.
 */
export function escapeAddress(uri: string): string {
  if (!uri.startsWith('file:')) return uri;
  return uri.replace(/%(?![0-9a-f]{2})/gi, '%25').replace(/[?#[\]|]/g, encodeURIComponent);
}

/** The names from the root down to the file or folder. */
export function pathOf(uri: string): string[] {
  if (!uri.startsWith('file:///')) throw new Error(`Not the address of a file: ${uri}`);
  const names = escapeAddress(uri).split('/').slice(3);
  return names.filter(Boolean).map(decodeURIComponent);
}

export const fileNameOf = (uri: string): string => pathOf(uri).at(-1) ?? '';
