import { decodeBase64, encodeBase64 } from '../base64';
import { onNewPhone } from '../node/newPhone';
import { pathOf } from '../shared/fileAddress';
import type { FileInfo, FileReader, FileWriter } from './types';

export const documentFolder = 'file:///documents/';
export const cacheFolder = 'file:///cache/';
export const downloadsFolder = 'file:///storage/emulated/0/Download/';

/** The files of the simulated phone by path, and the folders that were created explicitly. */
export const files = new Map<string, { bytes: Uint8Array; modifiedAt: number }>();
const folders = new Set<string>();

/** Lets a test make the file system fail: `fileFaults.fail = (operation, uri) => operation === 'write'`. */
export const fileFaults: { fail: ((operation: 'read' | 'write' | 'remove', uri: string) => boolean) | null } =
  {
    fail: null,
  };

onNewPhone(() => {
  files.clear();
  folders.clear();
  fileFaults.fail = null;
});

const keyOf = (uri: string) => pathOf(uri).join('/');

function check(operation: 'read' | 'write' | 'remove', uri: string): void {
  if (fileFaults.fail?.(operation, uri)) throw new Error(`file failure: ${operation} ${uri}`);
}

export async function readBytes(uri: string): Promise<Uint8Array> {
  check('read', uri);
  const file = files.get(keyOf(uri));
  if (!file) throw new Error(`File not found: ${uri}`);
  return file.bytes.slice();
}

export const readText = async (uri: string): Promise<string> =>
  new TextDecoder().decode(await readBytes(uri));
export const readBase64 = async (uri: string): Promise<string> => encodeBase64(await readBytes(uri));

export async function writeBytes(uri: string, bytes: Uint8Array): Promise<void> {
  check('write', uri);
  files.set(keyOf(uri), { bytes: bytes.slice(), modifiedAt: Date.now() });
}

export const writeText = (uri: string, text: string): Promise<void> =>
  writeBytes(uri, new TextEncoder().encode(text));
export const writeBase64 = async (uri: string, content: string): Promise<void> =>
  writeBytes(uri, decodeBase64(content));

export async function openReader(uri: string): Promise<FileReader> {
  const bytes = await readBytes(uri);
  return {
    size: bytes.length,
    async read(position, length) {
      check('read', uri);
      return bytes.slice(position, position + length);
    },
    close: async () => undefined,
  };
}

export async function openWriter(uri: string): Promise<FileWriter> {
  await writeBytes(uri, new Uint8Array());
  const pieces: { position: number; bytes: Uint8Array }[] = [];
  return {
    async write(position, bytes) {
      check('write', uri);
      pieces.push({ position, bytes: bytes.slice() });
    },
    async close() {
      const whole = new Uint8Array(
        Math.max(0, ...pieces.map((piece) => piece.position + piece.bytes.length)),
      );
      for (const { position, bytes } of pieces) whole.set(bytes, position);
      files.set(keyOf(uri), { bytes: whole, modifiedAt: Date.now() });
    },
  };
}

const isInside = (folder: string) => (key: string) => key.startsWith(`${folder}/`);

export async function fileInfo(uri: string): Promise<FileInfo> {
  check('read', uri);
  const key = keyOf(uri);
  const file = files.get(key);
  if (file) return { exists: true, size: file.bytes.length, isFolder: false, modifiedAt: file.modifiedAt };
  const isFolder = folders.has(key) || [...files.keys(), ...folders].some(isInside(key));
  return { exists: isFolder, size: 0, isFolder, modifiedAt: null };
}

export async function copyFile(from: string, to: string): Promise<void> {
  await writeBytes(to, await readBytes(from));
}

export async function moveFile(from: string, to: string): Promise<void> {
  if (keyOf(from) === keyOf(to)) return;
  await copyFile(from, to);
  await removeFile(from);
}

export async function removeFile(uri: string): Promise<void> {
  check('remove', uri);
  const key = keyOf(uri);
  for (const entries of [files, folders]) {
    for (const other of [...entries.keys()]) if (other === key || isInside(key)(other)) entries.delete(other);
  }
}

export async function makeFolder(uri: string): Promise<void> {
  check('write', uri);
  folders.add(keyOf(uri));
}

export async function listFolder(uri: string): Promise<string[]> {
  check('read', uri);
  const folder = keyOf(uri);
  const inside = [...files.keys(), ...folders].filter(isInside(folder));
  return [...new Set(inside.map((key) => key.slice(folder.length + 1).split('/')[0] ?? ''))];
}

export const shownAddress = async (uri: string): Promise<string> => uri;
