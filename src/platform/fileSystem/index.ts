import { Directory, File, FileMode, Paths } from 'expo-file-system';

import { escapeAddress } from '../shared/fileAddress';
import { isStorageFull, StorageFullError } from '../shared/storageFull';
import type { FileInfo, FileReader, FileWriter } from './types';

/** Folder whose files are kept until the app is removed. */
export const documentFolder = Paths.document.uri;
/** The system may empty it when the phone runs short of room. */
export const cacheFolder = Paths.cache.uri;
/** The phone's shared download folder; writing there needs the permission `storage`. */
export const downloadsFolder = 'file:///storage/emulated/0/Download/';

const fileAt = (uri: string) => new File(escapeAddress(uri));
const folderAt = (uri: string) => new Directory(escapeAddress(uri));

function create(folder: Directory): void {
  if (folder.exists) return;
  const parent = folder.parentDirectory;
  create(parent);
  parent.createDirectory(folder.name);
}

/**
 * Returns a file to write to, and creates it and its folders if needed. It is created through its folder,
 * because nothing else works in shared storage.
 */
function writable(uri: string): File {
  const file = fileAt(uri);
  if (!file.exists) {
    const folder = file.parentDirectory;
    create(folder);
    folder.createFile(file.name, null);
  }
  return file;
}

export const readText = (uri: string): Promise<string> => fileAt(uri).text();
export const readBytes = (uri: string): Promise<Uint8Array> => fileAt(uri).bytes();
export const readBase64 = (uri: string): Promise<string> => fileAt(uri).base64();

const explained = (error: unknown) => (isStorageFull(error) ? new StorageFullError(error) : error);

/** Deletes the file if writing fails. On a full phone, part of it would otherwise remain and look complete. */
async function writeWith(uri: string, write: (file: File) => unknown): Promise<void> {
  try {
    await write(writable(uri));
  } catch (error) {
    await removeFile(uri).catch(() => undefined);
    throw explained(error);
  }
}

/** Writes a text. Like copying and moving, this makes missing folders and replaces an existing file. */
export const writeText = (uri: string, text: string): Promise<void> =>
  writeWith(uri, (file) => file.write(text));

/** Writes through a handle, because `File.write` doesn't report bytes that no longer fit on the phone. */
export const writeBytes = (uri: string, bytes: Uint8Array): Promise<void> =>
  writeWith(uri, (file) => {
    const handle = file.open(FileMode.Truncate);
    try {
      handle.writeBytes(bytes);
    } finally {
      handle.close();
    }
  });

/** Writes content that is given as Base64. */
export const writeBase64 = (uri: string, content: string): Promise<void> =>
  writeWith(uri, (file) => file.write(content, { encoding: 'base64' }));

export async function openReader(uri: string): Promise<FileReader> {
  const handle = fileAt(uri).open(FileMode.ReadOnly);
  return {
    size: handle.size ?? 0,
    async read(position, length) {
      handle.offset = position;
      return handle.readBytes(length);
    },
    close: async () => handle.close(),
  };
}

/** If writing fails, the caller has to delete the incomplete file. */
export async function openWriter(uri: string): Promise<FileWriter> {
  const handle = writable(uri).open(FileMode.Truncate);
  return {
    async write(position, bytes) {
      try {
        handle.offset = position;
        handle.writeBytes(bytes);
      } catch (error) {
        throw explained(error);
      }
    },
    close: async () => handle.close(),
  };
}

export async function fileInfo(uri: string): Promise<FileInfo> {
  const file = fileAt(uri);
  if (file.exists) {
    const { size = 0, modificationTime = null } = file.info();
    return { exists: true, size, isFolder: false, modifiedAt: modificationTime };
  }
  const isFolder = uri.startsWith('file:') && folderAt(uri).exists;
  return { exists: isFolder, size: 0, isFolder, modifiedAt: null };
}

export async function copyFile(from: string, to: string): Promise<void> {
  const source = fileAt(from);
  if (!source.exists) throw new Error(`File not found: ${from}`);
  if (source.uri !== fileAt(to).uri) await writeWith(to, (copy) => source.copy(copy, { overwrite: true }));
}

export async function moveFile(from: string, to: string): Promise<void> {
  const source = fileAt(from);
  if (!source.exists) throw new Error(`File not found: ${from}`);
  if (source.uri !== fileAt(to).uri) await source.move(writable(to), { overwrite: true });
}

/** Removes a file, or a folder with its content. Does nothing if there is none. */
export async function removeFile(uri: string): Promise<void> {
  const { exists, isFolder } = await fileInfo(uri);
  if (isFolder) folderAt(uri).delete();
  else if (exists) fileAt(uri).delete();
}

export async function makeFolder(uri: string): Promise<void> {
  create(folderAt(uri));
}

/** Returns the names in a folder; none if it doesn't exist. */
export async function listFolder(uri: string): Promise<string[]> {
  const folder = folderAt(uri);
  return folder.exists ? folder.list().map(({ name }) => name) : [];
}

/** Returns the address under which an image component finds a file. */
export const shownAddress = async (uri: string): Promise<string> => escapeAddress(uri);
