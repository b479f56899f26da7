import { apiFetch, BASE, deviceHeaders } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import type { PickedFile } from '@/platform/documentPicker/types';
import { downloadFile, uploadFiles } from '@/platform/transfer';
import { tokenHeader } from '@/records/files/filePosts';

/** Transfers photos from and to the backend. Errors have a message for the user. */

const PHOTOS = '/api/v1/sync/photos';

const isGood = (status: number) => status >= 200 && status < 300;
const refusal = (status: number, msg?: string) => new Error(msg || `服务器返回 ${status}`);

/** Returns null if the backend doesn't tell the number. */
export async function countServerPhotos(): Promise<number | null> {
  try {
    const { code, data } = await readEnvelope<{ localCount?: unknown }>(await apiFetch(`${PHOTOS}/manifest`));
    return code === 200 ? Number(data?.localCount) || 0 : null;
  } catch {
    return null;
  }
}

/** Downloads the archive directly to the file, which gets its name when it is complete. */
export async function downloadPhotoArchive(uri: string): Promise<void> {
  const path = `${PHOTOS}/export`;
  const download = async () => {
    const headers = { ...(await deviceHeaders()), ...(await tokenHeader()) };
    return (await downloadFile(BASE + path, uri, { headers }).result)?.status ?? 0;
  };
  if (isGood(await download())) return;

  // A download neither tells why it was refused nor renews a session; an ordinary request does both.
  const line = new AbortController();
  const answer = await apiFetch(path, { signal: line.signal, isFile: true });
  if (!answer.ok) throw refusal(answer.status, (await readEnvelope(answer)).msg);
  line.abort();
  const status = await download();
  if (!isGood(status)) throw refusal(status);
}

/** Uploads pictures and photo archives. */
export async function uploadPhotos(
  files: readonly PickedFile[],
): Promise<{ uploaded: number; relinked: number }> {
  const parts = files.map(({ uri, name, type }) => ({
    uri,
    field: 'files',
    fileName: name || 'photo.jpg',
    type: type || 'image/jpeg',
  }));
  const { status, body } = await uploadFiles(`${BASE}${PHOTOS}/import`, parts, {
    headers: await tokenHeader(),
  });
  const answer = { ok: isGood(status), status, json: async () => JSON.parse(body) as unknown };
  const { code, msg, data } = await readEnvelope<{ uploaded?: number; relinked?: unknown }>(answer);
  if (!answer.ok || code !== 200) throw refusal(status, msg);
  return {
    uploaded: data?.uploaded ?? files.length,
    relinked: typeof data?.relinked === 'number' ? data.relinked : 0,
  };
}
