import { makeId } from '@/core/lib/ids';
import {
  cacheFolder,
  copyFile,
  documentFolder,
  readBase64,
  removeFile,
  writeBase64,
} from '@/platform/fileSystem';

/** Folder for files that records refer to. A file stays as long as any record refers to it. */
export const KEPT_FILES_FOLDER = `${documentFolder}customer_files/`;

const endingOf = (address: string) => /\.\w{1,5}$/.exec(address.split('?')[0] ?? '')?.[0] ?? '';

/** Returns a new address in that folder, with the same file extension as `like`. */
export const newKeptAddress = (like: string): string =>
  `${KEPT_FILES_FOLDER}${makeId('file')}${endingOf(like)}`;

/**
 * Returns the address to store for a picked file. A file in the cache folder, or a browser's blob, wouldn't
 * last, so it is copied first.
 */
export async function keptAddress(address: string): Promise<string> {
  if (!address.startsWith(cacheFolder) && !address.startsWith('blob:')) return address;
  const copy = newKeptAddress(address);
  await copyFile(address, copy);
  return copy;
}

/** The start of a data URL, whose content is the file itself. */
const CONTENT = /^data:(?:\w+\/)?(\w*)[^,]*;base64,/i;
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;

interface Content {
  /** File extension; may be empty. */
  kind: string;
  /** The picture in Base64. */
  content: string;
}

/** Reads the file from a data URL; null for any other address. */
export function parseDataUrl(address: string): Content | null {
  const [start, kind = ''] = CONTENT.exec(address) ?? [];
  return start === undefined ? null : { kind, content: address.slice(start.length) };
}

export async function writeKeptPicture({ kind, content }: Content): Promise<string> {
  // The phone's own decoder would silently skip invalid characters.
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
 * Returns a number that nearly always differs between pictures, made from the length and the last characters. A
 * number, because a substring could keep the whole text in memory.
 */
function markOf(content: string): number {
  let mark = content.length;
  for (let at = Math.max(0, content.length - MARK_LENGTH); at < content.length; at++)
    mark = (mark * 31 + content.charCodeAt(at)) | 0;
  return mark;
}

/**
 * Replaces pictures within a JSON text by the addresses of permanent files. The pictures may be data URLs or
 * files in the cache folder. As the text may not fit into memory, it is processed in chunks. A picture that
 * can't be saved stays as it is.
 */
export class PictureExtractor {
  private held = '';
  private readonly files = new Map<string | number, string>();

  /** Number of files created. */
  get count(): number {
    return this.files.size;
  }

  /**
   * Deletes the files again when the text couldn't be stored. A full phone has no room for two copies of each
   * picture.
   */
  async remove(): Promise<void> {
    for (const file of this.files.values()) await removeFile(file).catch(() => undefined);
  }

  /** Processes the next chunk and returns the text that is finished so far. */
  async take(stretch: string): Promise<string> {
    const text = this.held + stretch;
    // An address contains no quotation marks, so one that continues in the next chunk starts at the last
    // quotation mark.
    const end = Math.max(text.lastIndexOf('"'), 0);
    this.held = text.slice(end);
    const lighter = await this.withFiles(text.slice(0, end), '"data:image/');
    return this.withFiles(lighter, `"${cacheFolder}`);
  }

  /** Returns the rest of the text. After that, another text can be processed. */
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
      // In a list that is stored as JSON text within the JSON, quotation marks are escaped with backslashes.
      while (text[end - 1] === '\\') end--;
      pieces.push(text.slice(done, at + 1), await this.fileFor(text.slice(at + 1, end)));
      done = end;
    }
    return pieces.length > 0 ? [...pieces, text.slice(done)].join('') : text;
  }

  private async fileFor(address: string): Promise<string> {
    try {
      // Base64 may contain line breaks.
      const picture = parseDataUrl(address.includes('\\') ? address.replace(/\\+[nr]/g, '') : address);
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
