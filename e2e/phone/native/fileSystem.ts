import type { Engine } from '../engine/Engine';
import { SharedObject } from '../engine/expoGlobal';
import { CACHE, Disk, DOCUMENTS, inFolder } from './Disk';
import type { Network } from './network';

const GIGABYTE = 2 ** 30;

type Located = { uri: string };

/** Opens a file, which is read and written in parts. */
function fileHandle(disk: Disk, uri: string, mode = 'rw') {
  if (mode === 'wt') disk.write(uri, '');
  const { length } = disk.read(uri);
  let isOpen = true;
  const check = () => {
    if (!isOpen) throw new Error('The file handle is closed');
  };
  const content = () => {
    check();
    return disk.read(uri);
  };
  return {
    offset: mode === 'wa' ? length : 0,
    get size() {
      return content().length;
    },
    readBytes(count: number) {
      const bytes = content().subarray(this.offset, this.offset + count);
      this.offset += bytes.length;
      return bytes;
    },
    writeBytes(bytes: Uint8Array) {
      if (mode === 'r') throw new Error('The file handle is read-only');
      check();
      disk.writeAt(uri, this.offset, bytes);
      this.offset += bytes.length;
    },
    close: () => void (isOpen = false),
  };
}

/** Simulates files, folders and downloads. */
export function fileSystem(engine: Engine, network: Network): Disk {
  const disk = new Disk(() => engine.clock.now);

  class FileSystemFile {
    constructor(public uri: string) {}
    validatePath() {}
    get exists() {
      return disk.isFile(this.uri);
    }
    get size() {
      return this.exists ? disk.read(this.uri).length : 0;
    }
    get contentUri() {
      return this.uri.replace('file://', 'content://com.kelvane.crm.FileSystemFileProvider');
    }
    info() {
      return {
        exists: this.exists,
        uri: this.uri,
        size: this.size,
        modificationTime: disk.changedAt(this.uri),
      };
    }
    async text() {
      return disk.read(this.uri).toString();
    }
    async base64() {
      return disk.read(this.uri).toString('base64');
    }
    async bytes() {
      return disk.read(this.uri);
    }
    write(content: string | Uint8Array, { encoding = 'utf8' as BufferEncoding, append = false } = {}) {
      const bytes = typeof content === 'string' ? Buffer.from(content, encoding) : content;
      const whole = append && this.exists ? Buffer.concat([disk.read(this.uri), bytes]) : bytes;
      if (typeof content === 'string') disk.write(this.uri, whole);
      else disk.writeOnce(this.uri, whole);
    }
    open(mode?: string) {
      return fileHandle(disk, this.uri, mode);
    }
    async copy(to: Located, { overwrite = false } = {}) {
      if (disk.isFile(to.uri) && !overwrite) throw new Error(`${to.uri} already exists`);
      disk.write(to.uri, disk.read(this.uri));
    }
    async move(to: Located, { overwrite = false } = {}) {
      if (disk.isFile(to.uri) && !overwrite) throw new Error(`${to.uri} already exists`);
      disk.rename(this.uri, to.uri);
      this.uri = to.uri;
    }
    delete() {
      disk.remove(this.uri);
    }
  }

  class FileSystemDirectory {
    readonly uri: string;
    constructor(uri: string) {
      this.uri = uri.replace(/\/?$/, '/');
    }
    validatePath() {}
    get exists() {
      return disk.isFolder(this.uri);
    }
    createFile(name: string): Located {
      const uri = inFolder(this.uri, name);
      disk.write(uri, '');
      return { uri };
    }
    createDirectory(name: string): Located {
      const uri = inFolder(this.uri, name);
      disk.makeFolder(uri);
      return { uri };
    }
    listAsRecords() {
      return disk.list(this.uri).map((uri) => ({ uri, isDirectory: disk.isFolder(uri) }));
    }
    delete() {
      disk.remove(this.uri);
    }
  }

  class FileSystemDownloadTask extends SharedObject {
    private readonly pausing = new AbortController();
    async start(url: string, to: Located, { headers }: { headers?: Record<string, string> }) {
      const { signal } = this.pausing;
      try {
        const { status, body } = await network.request(url, { headers, signal });
        if (status >= 300) throw new Error(`Unable to download a file: HTTP ${status}`);
        disk.write(to.uri, body);
        this.emit('progress', { bytesWritten: body.length, totalBytes: body.length });
        return to.uri;
      } catch (error) {
        if (signal.aborted) return null;
        throw error;
      }
    }
    pause() {
      this.pausing.abort();
    }
  }

  engine.expoModule('FileSystem', {
    FileSystemFile,
    FileSystemDirectory,
    FileSystemDownloadTask,
    documentDirectory: DOCUMENTS,
    cacheDirectory: CACHE,
    totalDiskSpace: 128 * GIGABYTE,
    get availableDiskSpace() {
      return Math.min(disk.room, 64 * GIGABYTE);
    },
  });
  return disk;
}
