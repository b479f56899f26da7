import { randomUUID } from 'node:crypto';
import path from 'node:path/posix';

export const DOCUMENTS = 'file:///data/user/0/com.kelvane.crm/files/';
export const CACHE = 'file:///data/user/0/com.kelvane.crm/cache/';
/** Where captured views are stored. */
export const SECOND_CACHE = 'file:///storage/emulated/0/Android/data/com.kelvane.crm/cache/';
export const DOWNLOADS = 'file:///storage/emulated/0/Download/';

/** A file that a test passes to the app or receives from it. */
export interface NamedFile {
  name: string;
  mimeType: string;
  buffer: Buffer;
}

const pathOf = (uri: string) => path.resolve('/', decodeURIComponent(uri.replace(/^file:\/\//, '')));
const uriOf = (file: string) => `file://${file.split('/').map(encodeURIComponent).join('/')}`;

export const nameOf = (uri: string): string => path.basename(pathOf(uri));
export const inFolder = (folder: string, name: string): string => uriOf(path.join(pathOf(folder), name));

const noRoom = (uri: string) => new Error(`${uri}: write failed: ENOSPC (No space left on device)`);

interface StoredFile {
  bytes: Buffer;
  changedAt: number;
  /** Buffer that contains `bytes` and has space for more, because large files are written in pieces. */
  room?: Buffer;
}

/** The phone's files, in memory, by their `file:` addresses. */
export class Disk {
  /** How many more bytes fit. */
  room = Infinity;
  private readonly files = new Map<string, StoredFile>();
  private readonly folders = new Set<string>();

  constructor(private readonly now: () => number) {
    for (const folder of [DOCUMENTS, CACHE, DOWNLOADS]) this.makeFolder(folder);
  }

  isFile(uri: string): boolean {
    return this.files.has(pathOf(uri));
  }

  isFolder(uri: string): boolean {
    return this.folders.has(pathOf(uri));
  }

  read(uri: string): Buffer {
    const file = this.files.get(pathOf(uri));
    if (!file) throw new Error(`${uri}: open failed: ENOENT (No such file or directory)`);
    return file.bytes;
  }

  changedAt(uri: string): number | null {
    return this.files.get(pathOf(uri))?.changedAt ?? null;
  }

  /** Writes a file into an existing folder. If there isn't enough space, writes as much as fits and throws. */
  write(uri: string, content: string | Uint8Array): void {
    const bytes = Buffer.from(content);
    this.writeOnce(uri, bytes);
    if (this.read(uri).length < bytes.length) throw noRoom(uri);
  }

  /** Writes as much as fits, without an error for the rest, like modules that don't check the result. */
  writeOnce(uri: string, content: Uint8Array): void {
    if (!this.folders.has(path.dirname(pathOf(uri))))
      throw new Error(`${uri}: open failed: ENOENT (No such directory)`);
    this.room += this.files.get(pathOf(uri))?.bytes.length ?? 0;
    const bytes = Buffer.from(content.subarray(0, this.room));
    this.room -= bytes.length;
    this.files.set(pathOf(uri), { bytes, changedAt: this.now() });
  }

  /** Writes into an existing file. */
  writeAt(uri: string, offset: number, given: Uint8Array): void {
    const file = this.files.get(pathOf(uri))!;
    const piece = given.subarray(0, Math.max(0, file.bytes.length + this.room - offset));
    const length = Math.max(file.bytes.length, offset + piece.length);
    this.room -= length - file.bytes.length;
    if ((file.room?.length ?? 0) < length) {
      file.room = Buffer.alloc(2 * length);
      file.room.set(file.bytes);
    }
    file.room!.set(piece, offset);
    file.bytes = file.room!.subarray(0, length);
    file.changedAt = this.now();
    if (piece.length < given.length) throw noRoom(uri);
  }

  /** Works even without free space. */
  rename(from: string, to: string): void {
    const file = this.files.get(pathOf(from));
    if (!file) throw new Error(`${from}: rename failed: ENOENT (No such file or directory)`);
    if (this.isFile(to)) this.remove(to);
    this.files.delete(pathOf(from));
    this.files.set(pathOf(to), file);
  }

  /** Writes a new file into a folder of the cache, as pickers and the camera do, and returns its address. */
  cache(folder: string, ending: string, bytes: Uint8Array, cache = CACHE): string {
    const uri = `${cache}${folder}/${randomUUID()}${ending}`;
    this.makeFolder(`${cache}${folder}`);
    this.write(uri, bytes);
    return uri;
  }

  makeFolder(uri: string): void {
    for (let folder = pathOf(uri); !this.folders.has(folder); folder = path.dirname(folder))
      this.folders.add(folder);
  }

  /** Returns the addresses of what lies directly in a folder. */
  list(uri: string): string[] {
    if (!this.isFolder(uri)) throw new Error(`${uri}: no such directory`);
    return [...this.folders, ...this.files.keys()]
      .filter((name) => path.dirname(name) === pathOf(uri))
      .map(uriOf);
  }

  /** Deletes a file, or a folder with its content. */
  remove(uri: string): void {
    this.room += this.files.get(pathOf(uri))?.bytes.length ?? 0;
    if (this.isFolder(uri)) for (const inner of this.list(uri)) this.remove(inner);
    if (!this.files.delete(pathOf(uri)) && !this.folders.delete(pathOf(uri)))
      throw new Error(`${uri} does not exist`);
  }
}
