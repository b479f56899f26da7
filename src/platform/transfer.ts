import { File } from 'expo-file-system';

import { escapeAddress } from './fileAddress';
import { moveFile, removeFile } from './fileSystem';
import { sendForm } from './sendForm';
import type { Download, DownloadOptions, UploadAnswer, UploadOptions, UploadPart } from './transfer.types';

/** Posts files in one multipart form; fails when nothing has moved for a minute. */
export async function uploadFiles(
  url: string,
  parts: UploadPart[],
  options: UploadOptions = {},
): Promise<UploadAnswer> {
  const form = new FormData();
  for (const { uri, field, fileName, type } of parts) {
    // The system reads a file that is given by its address while it sends it.
    form.append(field, { uri: escapeAddress(uri), name: fileName, type } as unknown as Blob);
  }
  return sendForm(url, form, options);
}

export const uploadFile = (
  url: string,
  { uri, field, fileName, type, ...options }: UploadPart & UploadOptions,
) => uploadFiles(url, [{ uri, field, fileName, type }], options);

/** A file lies under its name only when it is complete. */
export function downloadFile(
  url: string,
  uri: string,
  { headers, onProgress }: DownloadOptions = {},
): Download {
  const partial = `${uri}.part`;
  const task = File.createDownloadTask(url, new File(escapeAddress(partial)), {
    headers,
    onProgress: ({ bytesWritten, totalBytes }) =>
      onProgress?.({ writtenBytes: bytesWritten, totalBytes: Math.max(0, totalBytes) }),
  });

  async function run(): Promise<{ status: number } | null> {
    try {
      await task.downloadAsync();
      await moveFile(partial, uri);
      return { status: 200 };
    } catch (error) {
      await removeFile(partial);
      if (task.state === 'cancelled') return null;
      // A refusal by the server comes as an error that names its status.
      const status = /\bHTTP (\d{3})\b/.exec(String(error))?.[1];
      if (status) return { status: Number(status) };
      throw error;
    }
  }

  const result = run();
  const pause = async () => {
    task.cancel();
    await result.catch(() => undefined);
  };
  return { result, pause };
}
