import { readBase64 } from '@/platform/fileSystem';

import { withSmallFile } from './keptFiles';

/** Turns pictures into data URLs, which contain the picture and so don't depend on a file. */

const DATA = /^data:([^;]+);base64,/;
const WHOLE = /^data:[^;]+;base64,(.+)$/;

export const isDataUri = (text: string): boolean => text.startsWith('data:');
export const isBlobUri = (text: string): boolean => text.startsWith('blob:');

/** Fails when the file cannot be read. */
export async function fileToDataUri(uri: string, mime: string): Promise<string> {
  try {
    return await withSmallFile(
      uri,
      async (file) => `data:${file.changed ? file.mime : mime};base64,${await readBase64(file.uri)}`,
      mime,
    );
  } catch (error) {
    console.error('fileToDataUri error:', error);
    throw error;
  }
}

/** Returns a data URL for a file or blob. Other addresses stay as they are. */
export const ensurePersistentUri = async (uri: string, mime = 'image/jpeg'): Promise<string> =>
  isBlobUri(uri) || uri.startsWith('file://') ? fileToDataUri(uri, mime) : uri;

/** Offered to features; none calls it. */
export const ensurePersistentUris = (uris: readonly string[], mime?: string): Promise<string[]> =>
  Promise.all(uris.map((uri) => ensurePersistentUri(uri, mime)));

export const extractBase64FromDataUri = (text: string): string => WHOLE.exec(text)?.[1] ?? text;
/** Offered to features; none calls it. */
export const extractMimeTypeFromDataUri = (text: string): string =>
  DATA.exec(text)?.[1] ?? 'application/octet-stream';
