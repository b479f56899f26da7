import { getApiBase, NOT_REACHED } from '@/core/backend/apiClient';
import type { ReadableAnswer } from '@/core/backend/envelope';
import { noteAnswer } from '@/core/backend/reachability';
import { getNetToken } from '@/core/session/netToken';
import { uploadFile } from '@/platform/transfer';
import type { UploadOptions, UploadPart } from '@/platform/transfer/types';

/** Requests around files carry the token alone: an expired one is neither renewed nor reported. */
export async function bearer(): Promise<Record<string, string>> {
  const token = await getNetToken();
  return token ? { Authorization: `Bearer ${token}` } : {};
}

/** Some lines carry everything but files. */
let doFilesPass = true;
let silences = 0;
/** How often files have stopped passing. */
export const fileSilences = (): number => silences;

/**
 * The next answered request starts the senders anew, as after any silence, but only once until a file has passed again:
 * then these keep to their ten minutes.
 */
function noteFile(hasPassed: boolean): void {
  if (!hasPassed && doFilesPass) {
    silences++;
    noteAnswer(false);
  }
  doFilesPass = hasPassed;
}

/** Sends one file of the phone to a path of the backend. */
export async function postFile(
  path: string,
  part: UploadPart & Pick<UploadOptions, 'fields' | 'signal'>,
): Promise<ReadableAnswer> {
  const headers = await bearer();
  const { status, body } = await uploadFile(`${getApiBase()}${path}`, { ...part, headers }).catch(
    (error: unknown) => {
      noteFile(false);
      throw error;
    },
  );
  noteFile(!NOT_REACHED.includes(status));
  return { ok: status >= 200 && status < 300, status, json: async () => JSON.parse(body) as unknown };
}
