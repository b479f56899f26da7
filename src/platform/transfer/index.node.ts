import { moveFile, openWriter, readBytes, removeFile } from '../fileSystem/index.node';
import { downloadTo } from './downloadTo';
import { createStallTimer, STALLED, withUserMessage } from './stallTimer';
import type { Download, DownloadOptions, UploadAnswer, UploadOptions, UploadPart } from './types';

export async function uploadFiles(
  url: string,
  parts: UploadPart[],
  { fields = {}, headers, onProgress, signal }: UploadOptions = {},
): Promise<UploadAnswer> {
  const form = new FormData();
  let totalBytes = 0;
  for (const { uri, field, fileName, type } of parts) {
    const bytes = await readBytes(uri);
    totalBytes += bytes.length;
    form.append(field, new Blob([bytes as Uint8Array<ArrayBuffer>], { type }), fileName);
  }
  for (const [name, value] of Object.entries(fields)) form.append(name, value);

  const stopper = new AbortController();
  const waiting = createStallTimer(() => stopper.abort(new Error(STALLED)));
  const signals = [stopper.signal, ...(signal ? [signal] : [])];
  try {
    const response = await fetch(url, {
      method: 'POST',
      body: form,
      headers,
      signal: AbortSignal.any(signals),
    });
    onProgress?.({ sentBytes: totalBytes, totalBytes });
    return { status: response.status, body: await response.text() };
  } catch (error) {
    throw withUserMessage(error);
  } finally {
    waiting.end();
  }
}

export const uploadFile = (
  url: string,
  { uri, field, fileName, type, ...options }: UploadPart & UploadOptions,
) => uploadFiles(url, [{ uri, field, fileName, type }], options);

export const downloadFile = (url: string, uri: string, options: DownloadOptions = {}): Download =>
  downloadTo({ openWriter, moveFile, removeFile }, url, uri, options);
