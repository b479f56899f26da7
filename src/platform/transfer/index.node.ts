import { moveFile, openWriter, readBytes, removeFile } from '../fileSystem/index.node';
import { downloadTo } from './downloadTo';
import { createStallTimer, STALLED, withUserMessage } from './stallTimer';
import type { Download, DownloadOptions, UploadAnswer, UploadOptions, UploadPart } from './types';

export async function uploadFiles(
  url: string,
  parts: UploadPart[],
  { fields = {}, headers, signal }: UploadOptions = {},
): Promise<UploadAnswer> {
  const form = new FormData();
  for (const { uri, field, fileName, type } of parts) {
    const bytes = (await readBytes(uri)) as Uint8Array<ArrayBuffer>;
    form.append(field, new Blob([bytes], { type }), fileName);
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
    return { status: response.status, body: await response.text() };
  } catch (error) {
    throw withUserMessage(error);
  } finally {
    waiting.end();
  }
}

export const downloadFile = (url: string, uri: string, options: DownloadOptions = {}): Download =>
  downloadTo({ openWriter, moveFile, removeFile }, url, uri, options);
