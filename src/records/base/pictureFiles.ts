import { makeId } from '@/core/lib/ids';
import { documentFolder, readBase64, removeFile, writeBase64 } from '@/platform/fileSystem';

/** Files that records refer to by their address. */
export const KEPT_FILES_FOLDER = `${documentFolder}customer_files/`;

/** An address that holds the picture itself. */
const CONTENT = /^data:(?:\w+\/)?(\w*)[^,]*;base64,/i;
const BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;

/** Null for an address that holds no picture. */
export function contentIn(address: string): { kind: string; content: string } | null {
  const [start, kind = ''] = CONTENT.exec(address) ?? [];
  return start === undefined ? null : { kind, content: address.slice(start.length) };
}

/** A file that is kept as long as anything names it. */
export async function writeKeptPicture({
  kind,
  content,
}: {
  kind: string;
  content: string;
}): Promise<string> {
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

const START = '"data:image/';
/** Together with their length, so many last letters tell one picture from another as a rule. */
const MARK_LENGTH = 64;

/**
 * Puts files in the place of pictures that stand in a JSON text, which may be more than the memory holds: it comes in
 * stretches. A picture that cannot be written stays where it is.
 */
export class PicturesOut {
  private held = '';
  private readonly files = new Map<string, string>();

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
    // A picture has no quotation mark within: one that ends in a later stretch begins at the last one.
    const end = Math.max(text.lastIndexOf('"'), 0);
    this.held = text.slice(end);
    const settled: string[] = [];
    let done = 0;
    for (let at = text.indexOf(START); at >= 0 && at < end; at = text.indexOf(START, done)) {
      let close = text.indexOf('"', at + 1);
      // Of the JSON text of a list within the text: its quotation marks have backslashes.
      while (text[close - 1] === '\\') close--;
      settled.push(text.slice(done, at + 1), await this.fileFor(text.slice(at + 1, close)));
      done = close;
    }
    return [...settled, text.slice(done, end)].join('');
  }

  /** The end of the text; another may follow. */
  rest(): string {
    const { held } = this;
    this.held = '';
    return held;
  }

  private async fileFor(address: string): Promise<string> {
    // Base64 may come in lines.
    const picture = contentIn(address.includes('\\') ? address.replace(/\\+[nr]/g, '') : address);
    if (!picture) return address;
    const { content } = picture;
    const mark = `${content.length} ${content.slice(-MARK_LENGTH)}`;
    try {
      const known = this.files.get(mark);
      if (known && (await readBase64(known)) === content) return known;
      const file = await writeKeptPicture(picture);
      this.files.set(mark, file);
      return file;
    } catch (error) {
      console.info('[pictureFiles] 照片仍在记录中:', error);
      return address;
    }
  }
}
