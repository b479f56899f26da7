import { randomUUID } from 'node:crypto';
import { createReadStream, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';

import type { ServiceTime } from '../base/time';
import { notFound } from '../http/refusal';
import { FileAnswer } from '../http/routes';

const CONTENT_TYPES = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
  heic: 'image/heic',
  pdf: 'application/pdf',
  zip: 'application/zip',
  apk: 'application/vnd.android.package-archive',
} as const;

export type FileKind = keyof typeof CONTENT_TYPES;
export const IMAGES: readonly FileKind[] = ['jpg', 'png', 'webp', 'gif', 'heic'];
export const IMAGES_AND_PDF: readonly FileKind[] = [...IMAGES, 'pdf'];

const HEIC_BRANDS = ['heic', 'heix', 'heim', 'heis', 'hevc', 'hevx', 'mif1', 'msf1'];

/** Detects a file's type by its content. The name and type given by the sender are ignored. */
export function kindOf(bytes: Buffer): FileKind | null {
  const text = (from: number, to: number) => bytes.toString('latin1', from, to);
  if (text(0, 3) === '\xff\xd8\xff') return 'jpg';
  if (text(0, 8) === '\x89PNG\r\n\x1a\n') return 'png';
  if (text(0, 4) === 'RIFF' && text(8, 12) === 'WEBP') return 'webp';
  if (text(0, 6) === 'GIF87a' || text(0, 6) === 'GIF89a') return 'gif';
  if (text(4, 8) === 'ftyp' && HEIC_BRANDS.includes(text(8, 12))) return 'heic';
  if (text(0, 5) === '%PDF-') return 'pdf';
  if (text(0, 4) === 'PK\x03\x04') return 'zip';
  return null;
}

/** Addresses the service gives out: year, month, random name. Nothing else is ever looked for on the disk. */
const ADDRESS = /^\/uploads\/(\d{4}\/\d{2}\/[0-9a-f-]{36}\.([a-z]+))$/;

interface StoredFile {
  url: string;
  kind: FileKind;
  size: number;
}

/** Parses a Range header to its first and last byte; null for the whole file, false if out of range. */
export function rangeOf(
  header: string | undefined,
  size: number,
): { start: number; end: number } | null | false {
  const match = /^bytes=(\d*)-(\d*)$/.exec(header ?? '');
  if (!match || (!match[1] && !match[2])) return null;
  const start = match[1] ? Number(match[1]) : Math.max(0, size - Number(match[2]));
  const end = match[1] && match[2] ? Math.min(Number(match[2]), size - 1) : size - 1;
  return start <= end && start < size ? { start, end } : false;
}

/** Uploaded files on the disk. Names come from here, never from a sender. */
export class FileStore {
  constructor(
    private readonly folder: string,
    private readonly time: ServiceTime,
  ) {}

  save(bytes: Buffer, kind: FileKind): StoredFile {
    const [year, month] = this.time.day().split('-');
    const name = `${year}/${month}/${randomUUID()}.${kind}`;
    const file = path.join(this.folder, name);
    mkdirSync(path.dirname(file), { recursive: true });
    writeFileSync(file, bytes);
    return { url: `/uploads/${name}`, kind, size: bytes.length };
  }

  /** Returns the file behind an address; null if the address is invalid or the file doesn't exist. */
  private find(url: string): { file: string; type: string; size: number } | null {
    const match = ADDRESS.exec(url);
    if (!match || !Object.hasOwn(CONTENT_TYPES, match[2]!)) return null;
    const file = path.join(this.folder, match[1]!);
    const size = statSync(file, { throwIfNoEntry: false })?.size;
    return size === undefined ? null : { file, type: CONTENT_TYPES[match[2] as FileKind], size };
  }

  /** Returns whether the service assigned this address and still has the file. */
  has(url: string): boolean {
    return !!this.find(url);
  }

  read(url: string): Buffer | null {
    const found = this.find(url);
    return found && readFileSync(found.file);
  }

  /** Returns the file, or the part that a resumed download requests. */
  answer(url: string, range: string | undefined): FileAnswer {
    const found = this.find(url);
    if (!found) throw notFound('文件不存在');
    const { size } = found;
    const headers = {
      'Content-Type': found.type,
      'X-Content-Type-Options': 'nosniff',
      'Accept-Ranges': 'bytes',
      'Cache-Control': 'public, max-age=31536000, immutable',
    };
    const part = rangeOf(range, size);
    if (part === false) return new FileAnswer({ ...headers, 'Content-Range': `bytes */${size}` }, null, 416);
    if (!part) return new FileAnswer({ ...headers, 'Content-Length': size }, createReadStream(found.file));
    return new FileAnswer(
      {
        ...headers,
        'Content-Length': part.end - part.start + 1,
        'Content-Range': `bytes ${part.start}-${part.end}/${size}`,
      },
      createReadStream(found.file, part),
      206,
    );
  }
}
