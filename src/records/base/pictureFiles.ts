import { makeId } from '@/core/lib/ids';
import {
  cacheFolder,
  copyFile,
  documentFolder,
  readBase64,
  removeFile,
  writeBase64,
} from '@/platform/fileSystem';

/** Files that records refer to by their address. They stay as long as anything names them. */
export const KEPT_FILES_FOLDER = `${documentFolder}customer_files/`;

const endingOf = (address: string) => /\.\w{1,5}$/.exec(address.split('?')[0] ?? '')?.[0] ?? '';

/** Of a file that is still to be written there. */
export const newKeptAddress = (like: string): string =>
  `${KEPT_FILES_FOLDER}${makeId('file')}${endingOf(like)}`;

/**
 * The address to store for a picked file. What lies in the cache folder, or only in the page that shows it, would be
 * gone some day: it is copied first.
 */
export async function keptAddress(address: string): Promise<string> {
  if (!address.startsWith(cacheFolder) && !address.startsWith('blob:')) return address;
  const copy = newKeptAddress(address);
  await copyFile(address, copy);
  return copy;
}

/** An address that holds the picture itself. */
const CONTENT = /^data:(?:\w+\/)?(\w*)[^,]*;base64,/i;
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;

interface Content {
  /** As the ending of a file's name; may be empty. */
  kind: string;
  /** In Base64. */
  content: string;
}

/** Null for an address that holds no picture. */
export function contentIn(address: string): Content | null {
  const [start, kind = ''] = CONTENT.exec(address) ?? [];
  return start === undefined ? null : { kind, content: address.slice(start.length) };
}

export async function writeKeptPicture({ kind, content }: Content): Promise<string> {
  // The phone's own decoder passes over whatever it doesn't know.
  if (!BASE64.test(content)) throw new Error('not Base64');
  const file = `${KEPT_FILES_FOLDER}${makeId('file')}.${kind || 'jpg'}`;
  try {
    await writeBase64(file, content);
    return file;
  } catch (error) {
    await removeFile(file).catch(() => undefined);
    throw error;
  }
}

const MARK_LENGTH = 64;

/**
 * The last letters, with the length, tell one picture from another as a rule. A number, since a piece of a text can hold
 * all of it in the memory.
 */
function markOf(content: string): number {
  let mark = content.length;
  for (let at = Math.max(0, content.length - MARK_LENGTH); at < content.length; at++)
    mark = (mark * 31 + content.charCodeAt(at)) | 0;
  return mark;
}

/**
 * Puts kept files in the place of pictures that a JSON text holds, or names in the cache. The text may be more than the
 * memory holds: it comes in stretches. A picture that finds no room stays where it is.
 */
export class PicturesOut {
  private held = '';
  private readonly files = new Map<string | number, string>();

  /** How many files were made. */
  get count(): number {
    return this.files.size;
  }

  /** For a text that could not be stored: a full phone has no room for each picture twice. */
  async remove(): Promise<void> {
    for (const file of this.files.values()) await removeFile(file).catch(() => undefined);
  }

  /** Answers what is settled of the text up to here. */
  async take(stretch: string): Promise<string> {
    const text = this.held + stretch;
    // An address that ends in a later stretch begins at the last quotation mark: it has none within.
    const end = Math.max(text.lastIndexOf('"'), 0);
    this.held = text.slice(end);
    const lighter = await this.withFiles(text.slice(0, end), '"data:image/');
    return this.withFiles(lighter, `"${cacheFolder}`);
  }

  /** The end of the text; another may follow. */
  rest(): string {
    const { held } = this;
    this.held = '';
    return held;
  }

  private async withFiles(text: string, start: string): Promise<string> {
    const pieces: string[] = [];
    let done = 0;
    for (let at = text.indexOf(start); at >= 0; at = text.indexOf(start, done)) {
      const close = text.indexOf('"', at + 1);
      let end = close < 0 ? text.length : close;
      // In the JSON text of a list within the text, quotation marks have backslashes.
      while (text[end - 1] === '\\') end--;
      pieces.push(text.slice(done, at + 1), await this.fileFor(text.slice(at + 1, end)));
      done = end;
    }
    return pieces.length > 0 ? [...pieces, text.slice(done)].join('') : text;
  }

  private async fileFor(address: string): Promise<string> {
    try {
      // Base64 may come in lines.
      const picture = contentIn(address.includes('\\') ? address.replace(/\\+[nr]/g, '') : address);
      const mark = picture ? markOf(picture.content) : address;
      const known = this.files.get(mark);
      if (known && (!picture || (await readBase64(known)) === picture.content)) return known;
      const file = picture ? await writeKeptPicture(picture) : await keptAddress(address);
      if (file !== address) this.files.set(mark, file);
      return file;
    } catch (error) {
      console.info('[pictureFiles] 照片仍在原处:', error);
      return address;
    }
  }
}
