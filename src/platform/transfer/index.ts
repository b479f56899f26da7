import { File } from 'expo-file-system';

import { moveFile, removeFile } from '../fileSystem';
import { escapeAddress } from '../shared/fileAddress';
import { sendForm } from './sendForm';
import { UNREACHABLE } from './stallTimer';
import type { Download, DownloadOptions, UploadAnswer, UploadOptions, UploadPart } from './types';

type FormPart = { fieldName: string; name?: string; headers: Record<string, string> };

/** Sends file names unescaped, as browsers do. The phone would escape them, and the backend store them so. */
function keepNames(form: FormData): void {
  const phoneForm = form as unknown as { getParts(): FormPart[] };
  const getParts = phoneForm.getParts.bind(form);
  phoneForm.getParts = () =>
    getParts().map((part) => {
      if (part.name === undefined) return part;
      const name = part.name.replace(/["\r\n]/g, encodeURIComponent);
      const disposition = `form-data; name="${part.fieldName}"; filename="${name}"`;
      return { ...part, headers: { ...part.headers, 'content-disposition': disposition } };
    });
}

/** MIME types for stored files that only name a kind: the phone sends no part without a real type. */
const KINDS: Readonly<Record<string, string>> = { pdf: 'application/pdf', image: 'image/jpeg' };

const realType = (type: string): string =>
  type.includes('/') ? type : (KINDS[type] ?? 'application/octet-stream');

/** Uploads files in one multipart form. Rejects if no data has been transferred for a minute. */
export async function uploadFiles(
  url: string,
  parts: UploadPart[],
  options: UploadOptions = {},
): Promise<UploadAnswer> {
  const form = new FormData();
  keepNames(form);
  for (const { uri, field, fileName, type } of parts) {
    // The system reads a file that is given by its address while it sends it.
    const file = { uri: escapeAddress(uri), name: fileName, type: realType(type) };
    form.append(field, file as unknown as Blob);
  }
  return sendForm(url, form, options);
}

/** Android's messages for a failed connection. */
const NO_CONNECTION = /resolve host|connect|time(d )?out/i;

/** Downloads a file. It has its final name only when it is complete. */
export function downloadFile(
  url: string,
  uri: string,
  { headers, onProgress }: DownloadOptions = {},
): Download {
  const partial = `${uri}.part`;
  // `URL` escapes spaces and the like, which the phone would refuse.
  const task = File.createDownloadTask(new URL(url).href, new File(escapeAddress(partial)), {
    headers,
    onProgress: ({ bytesWritten, totalBytes }) =>
      onProgress?.({ writtenBytes: bytesWritten, totalBytes: Math.max(0, totalBytes) }),
  });

  async function run(): Promise<{ status: number } | null> {
    try {
      const isWhole = (await task.downloadAsync()) !== null;
      if (isWhole) await moveFile(partial, uri);
      else await removeFile(partial);
      return isWhole ? { status: 200 } : null;
    } catch (error) {
      await removeFile(partial);
      // A refusal by the server comes as an error that names its status.
      const status = /\bHTTP (\d{3})\b/.exec(String(error))?.[1];
      if (status) return { status: Number(status) };
      throw NO_CONNECTION.test(String(error)) ? new Error(UNREACHABLE, { cause: error }) : error;
    }
  }

  const result = run();
  const pause = async () => {
    // A cancelled task may never end, a paused one always does.
    if (task.state === 'active') task.pause();
    await result.catch(() => undefined);
  };
  return { result, pause };
}
