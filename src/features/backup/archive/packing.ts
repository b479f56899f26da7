import { readFileBytes } from '@/core/exchange/chunked/files';
import type { ZipWriter } from '@/core/exchange/zip';
import { decodeBase64 } from '@/platform/base64';
import { isRemoteAddress } from '@/records/base/sitePhotos';
import { withMarkedPictures } from '@/records/customers';
import { isDataUri } from '@/records/files/persistentUri';

export interface ExportProgress {
  /** From 0 to `total`. */
  current: number;
  total: 100;
  stage: string;
}

export type OnProgress = (progress: ExportProgress) => void;

export const progressReporter =
  (onProgress?: OnProgress) =>
  (current: number, stage: string): void =>
    onProgress?.({ current, total: 100, stage });

/** Returns the content of a file or `data:` address. Throws for a web address: nothing is downloaded. */
export async function contentOf(given: string): Promise<Uint8Array> {
  const address = await withMarkedPictures(given);
  if (isRemoteAddress(address)) throw new Error('not on this phone');
  if (!isDataUri(address)) return readFileBytes(address);
  const text = address.split(',', 2)[1];
  if (!text) throw new Error('empty data address');
  return decodeBase64(text.replace(/\s/g, ''));
}

/** Adds files to an archive one by one, each only once. Unreadable files are left out and noted in `lost`. */
export class FilePacker {
  /** The beginnings of the lost files' addresses. */
  readonly lost: string[] = [];
  private readonly outcomes = new Map<string, 'stored' | 'lost'>();

  constructor(
    private readonly zip: ZipWriter,
    private readonly onLost?: (address: string, error: unknown) => void,
  ) {}

  /** Fails only when the archive cannot be written. */
  async add(entry: string, address: string): Promise<'stored' | 'there' | 'lost'> {
    const earlier = this.outcomes.get(entry);
    if (earlier) return earlier === 'stored' ? 'there' : 'lost';
    const content = await contentOf(address).catch((error: unknown) => {
      const shown = `${address.slice(0, 50)}...`;
      this.lost.push(shown);
      this.onLost?.(shown, error);
    });
    if (content) await this.zip.add(entry, content);
    const outcome = content ? 'stored' : 'lost';
    this.outcomes.set(entry, outcome);
    return outcome;
  }
}
