import { getApiBase, NOT_REACHED } from '@/core/backend/apiClient';
import type { ReadableAnswer } from '@/core/backend/envelope';
import { noteAnswer } from '@/core/backend/reachability';
import { getNetToken } from '@/core/session/netToken';
import { uploadFiles } from '@/platform/transfer';
import type { UploadOptions, UploadPart } from '@/platform/transfer/types';

/**
 * Returns the header for requests that transfer files. They only carry the token: an expired one is neither
 * renewed nor reported.
 */
export async function tokenHeader(): Promise<Record<string, string>> {
  const token = await getNetToken();
  return token ? { Authorization: `Bearer ${token}` } : {};
}

/** Whether the last file got through. Some connections carry everything but files. */
let doFilesPass = true;
let outages = 0;
/** Returns how often files have stopped getting through. */
export const fileOutageCount = (): number => outages;

/**
 * Records whether a file got through. When files stop getting through, the next answered request makes the
 * queues try again, as after any lost connection. That happens only once until a file gets through; otherwise
 * the queues keep to their ten minutes.
 */
function noteFile(hasPassed: boolean): void {
  if (!hasPassed && doFilesPass) {
    outages++;
    noteAnswer(false);
  }
  doFilesPass = hasPassed;
}

export async function postFile(
  path: string,
  { fields, signal, ...part }: UploadPart & Pick<UploadOptions, 'fields' | 'signal'>,
): Promise<ReadableAnswer> {
  const options = { fields, signal, headers: await tokenHeader() };
  const { status, body } = await uploadFiles(`${getApiBase()}${path}`, [part], options).catch(
    (error: unknown) => {
      noteFile(false);
      throw error;
    },
  );
  noteFile(!NOT_REACHED.includes(status));
  return { ok: status >= 200 && status < 300, status, json: async () => JSON.parse(body) as unknown };
}
