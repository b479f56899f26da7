/** What kind of address a picture has, told by its beginning. Offered to screens; these call `isValidImageUri`. */

const KINDS = {
  'http://': 'http',
  'https://': 'https',
  'file://': 'file',
  'data:image/': 'data',
  'blob:': 'blob',
  'content://': 'content',
  'assets-library://': 'assets-library',
  'ph://': 'ph',
  '/uploads': 'server',
} as const;

type ImageUriType = (typeof KINDS)[keyof typeof KINDS] | 'unknown';

export function getImageUriType(uri: unknown): ImageUriType {
  if (typeof uri !== 'string') return 'unknown';
  return Object.entries(KINDS).find(([beginning]) => uri.startsWith(beginning))?.[1] ?? 'unknown';
}

const isOneOf =
  (...types: ImageUriType[]) =>
  (uri: unknown): boolean =>
    types.includes(getImageUriType(uri));

/** Tells whether the address may lead to a picture. */
export const isValidImageUri = (uri: unknown): uri is string => getImageUriType(uri) !== 'unknown';
export const getSafeImageSource = (uri: unknown): { uri: string } | null =>
  isValidImageUri(uri) ? { uri } : null;
export const requiresNetwork = isOneOf('http', 'https', 'server');
export const isLocalFile = isOneOf('file', 'content', 'assets-library', 'ph');
export const isBase64Image = isOneOf('data');
