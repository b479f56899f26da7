import type { FileWriter } from '../fileSystem/types';
import { createStallTimer, STALLED, withUserMessage } from './stallTimer';
import type { Download, DownloadOptions } from './types';

interface Files {
  openWriter(uri: string): Promise<FileWriter>;
  moveFile(from: string, to: string): Promise<void>;
  removeFile(uri: string): Promise<void>;
}

/** Downloads a file with `fetch`, for the platforms that have no downloader of their own. */
export function downloadTo(files: Files, url: string, uri: string, options: DownloadOptions): Download {
  const { headers, onProgress } = options;
  const partial = `${uri}.part`;
  const stopper = new AbortController();
  const stopped = new Error('stopped');
  const stallTimer = createStallTimer(() => stopper.abort(new Error(STALLED)));

  async function save(response: Response): Promise<void> {
    const totalBytes = Number(response.headers.get('content-length') ?? 0);
    const writer = await files.openWriter(partial);
    try {
      const reader = response.body?.getReader();
      let writtenBytes = 0;
      for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
        stallTimer.moved();
        await writer.write(writtenBytes, piece.value);
        writtenBytes += piece.value.length;
        onProgress?.({ writtenBytes, totalBytes });
      }
    } finally {
      await writer.close();
    }
    await files.moveFile(partial, uri);
  }

  async function run(): Promise<{ status: number } | null> {
    try {
      const response = await fetch(url, { headers, signal: stopper.signal });
      // Another successful answer may contain only part of the file.
      if (response.status === 200) await save(response);
      return { status: response.status };
    } catch (error) {
      await files.removeFile(partial);
      if (stopper.signal.reason === stopped) return null;
      throw withUserMessage(error);
    } finally {
      stallTimer.end();
    }
  }

  const result = run();
  const pause = async () => {
    stopper.abort(stopped);
    await result.catch(() => undefined);
  };
  return { result, pause };
}
