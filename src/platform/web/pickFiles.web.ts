import { toHex } from '../crypto';
import { randomBytes } from '../crypto/randomBytes';
import { cacheFolder, writeBlob } from '../fileSystem/index.web';

interface Choice {
  accept: string;
  multiple?: boolean;
  /** Asks a phone's browser for its camera instead of its files. */
  camera?: boolean;
}

/** The browser's own file dialog; nothing chosen gives an empty list. */
export function pickFiles({ accept, multiple = false, camera = false }: Choice): Promise<File[]> {
  return new Promise((resolve) => {
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, multiple });
    if (camera) input.capture = 'environment';
    input.onchange = () => resolve(Array.from(input.files ?? []));
    input.oncancel = () => resolve([]);
    input.click();
  });
}

/** Writes new content into the cache folder and answers its address. */
export async function intoCache(content: Blob, extension: string): Promise<string> {
  const uri = `${cacheFolder}${toHex(randomBytes(12))}${extension}`;
  await writeBlob(uri, content);
  return uri;
}

export const extensionOf = (name: string): string => /\.\w+$/.exec(name)?.[0] ?? '';
