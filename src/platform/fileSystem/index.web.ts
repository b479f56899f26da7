import { decodeBase64, encodeBase64 } from '../base64';
import { fileNameOf, pathOf } from '../shared/fileAddress';
import { offerDownload } from '../web/offerDownload.web';
import type { FileInfo, FileReader, FileWriter } from './types';

export const documentFolder = 'file:///documents/';
export const cacheFolder = 'file:///cache/';
/** Files copied here are also offered as a download, so that the user really gets them. */
export const downloadsFolder = 'file:///storage/emulated/0/Download/';

/** All files lie in this folder of the browser's private file system; the databases have their own. */
const ROOT = 'files';

/** The standard library's types lack the listing of a folder. */
type Folder = FileSystemDirectoryHandle & { keys(): AsyncIterable<string> };

async function folderAt(names: string[], create = false): Promise<Folder> {
  let folder = await (await navigator.storage.getDirectory()).getDirectoryHandle(ROOT, { create: true });
  for (const name of names) folder = await folder.getDirectoryHandle(name, { create });
  return folder as Folder;
}

/**
 * Cached folder handles. A handle refers to a path, so it still works after its folder was deleted and created
 * again.
 */
const foundFolders = new Map<string, Folder>();

/**
 * Returns the folder of an existing file. Cached, because hundreds of pictures share a folder, and each step of
 * its path is a call to the browser.
 */
async function folderOf(names: string[]): Promise<Folder> {
  const path = names.slice(0, -1);
  const folder = foundFolders.get(path.join('/')) ?? (await folderAt(path));
  foundFolders.set(path.join('/'), folder);
  return folder;
}

async function handleOf(uri: string, create = false): Promise<FileSystemFileHandle> {
  const names = pathOf(uri);
  const folder = await (create ? folderAt(names.slice(0, -1), true) : folderOf(names));
  return folder.getFileHandle(names.at(-1) ?? '', { create });
}

const orNull = <Value>(found: Promise<Value>): Promise<Value | null> => found.catch(() => null);

/** Returns the content of any address that a page may use: a file of the app, a blob or a data URL. */
export async function blobOf(uri: string): Promise<Blob> {
  if (!uri.startsWith('file:')) return (await fetch(uri)).blob();
  const handle = await orNull(handleOf(uri));
  if (!handle) throw new Error(`File not found: ${uri}`);
  return handle.getFile();
}

export const readText = async (uri: string): Promise<string> => (await blobOf(uri)).text();
export const readBytes = async (uri: string): Promise<Uint8Array> =>
  new Uint8Array(await (await blobOf(uri)).arrayBuffer());
export const readBase64 = async (uri: string): Promise<string> => encodeBase64(await readBytes(uri));

/** Replaces the old content only when the new one is complete. */
export async function writeBlob(uri: string, content: FileSystemWriteChunkType): Promise<void> {
  const stream = await (await handleOf(uri, true)).createWritable();
  await stream.write(content);
  await stream.close();
  forgetShown(uri);
}

export const writeText = (uri: string, text: string): Promise<void> => writeBlob(uri, text);
export const writeBytes = (uri: string, bytes: Uint8Array): Promise<void> =>
  writeBlob(uri, bytes as Uint8Array<ArrayBuffer>);
export const writeBase64 = async (uri: string, content: string): Promise<void> =>
  writeBytes(uri, decodeBase64(content));

export async function openReader(uri: string): Promise<FileReader> {
  const file = await blobOf(uri);
  return {
    size: file.size,
    read: async (position, length) =>
      new Uint8Array(await file.slice(position, position + length).arrayBuffer()),
    close: async () => undefined,
  };
}

export async function openWriter(uri: string): Promise<FileWriter> {
  const stream = await (await handleOf(uri, true)).createWritable();
  return {
    write: (position, bytes) =>
      stream.write({ type: 'write', position, data: bytes as Uint8Array<ArrayBuffer> }),
    async close() {
      await stream.close();
      forgetShown(uri);
    },
  };
}

export async function fileInfo(uri: string): Promise<FileInfo> {
  const file = await orNull(blobOf(uri));
  if (file) {
    const modifiedAt = file instanceof File ? file.lastModified : null;
    return { exists: true, size: file.size, isFolder: false, modifiedAt };
  }
  const isFolder = uri.startsWith('file:') && (await orNull(folderAt(pathOf(uri)))) !== null;
  return { exists: isFolder, size: 0, isFolder, modifiedAt: null };
}

export async function copyFile(from: string, to: string): Promise<void> {
  await writeBlob(to, await blobOf(from));
  // Offers the copy and not the source, which may be deleted while the browser is still reading.
  if (to.startsWith(downloadsFolder)) offerDownload(await blobOf(to), fileNameOf(to));
}

/** Only some browsers can move a file. Where it works, a backup needs no space for a second copy of itself. */
type Movable = FileSystemFileHandle & { move?(folder: Folder, name: string): Promise<void> };

export async function moveFile(from: string, to: string): Promise<void> {
  if (pathOf(from).join('/') === pathOf(to).join('/')) return;
  const source: Movable | null = await orNull(handleOf(from));
  if (source?.move && !to.startsWith(downloadsFolder)) {
    await source.move(await folderAt(pathOf(to).slice(0, -1), true), fileNameOf(to));
    for (const uri of [from, to]) forgetShown(uri);
    return;
  }
  await copyFile(from, to);
  await removeFile(from);
}

export async function removeFile(uri: string): Promise<void> {
  const names = pathOf(uri);
  const folder = await orNull(folderOf(names));
  await folder?.removeEntry(names.at(-1) ?? '', { recursive: true }).catch((error: Error) => {
    if (error.name !== 'NotFoundError') throw error;
  });
  forgetShown(uri);
}

export async function makeFolder(uri: string): Promise<void> {
  await folderAt(pathOf(uri), true);
}

export async function listFolder(uri: string): Promise<string[]> {
  const folder = await orNull(folderAt(pathOf(uri)));
  const names: string[] = [];
  if (folder) for await (const name of folder.keys()) names.push(name);
  return names;
}

const shown = new Map<string, Promise<string>>();

function forgetShown(uri: string): void {
  void shown.get(uri)?.then(URL.revokeObjectURL, () => undefined);
  shown.delete(uri);
}

export function shownAddress(uri: string): Promise<string> {
  if (!uri.startsWith('file:')) return Promise.resolve(uri);
  const known = shown.get(uri) ?? blobOf(uri).then(URL.createObjectURL);
  shown.set(uri, known);
  known.catch(() => shown.delete(uri));
  return known;
}
