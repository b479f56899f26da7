import { cacheFolder, writeBlob } from '../fileSystem/index.web';

interface Choice {
  accept: string;
  multiple?: boolean;
  /** On a phone, opens the camera instead of the file dialog. */
  camera?: boolean;
}

/** Opens the browser's file dialog. Returns an empty list if nothing is chosen. */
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

/** Saves content as a new file in the cache folder and returns its address. */
export async function intoCache(content: Blob, extension: string): Promise<string> {
  const uri = `${cacheFolder}${crypto.randomUUID()}${extension}`;
  await writeBlob(uri, content);
  return uri;
}

export const extensionOf = (name: string): string => /\.\w+$/.exec(name)?.[0] ?? '';
