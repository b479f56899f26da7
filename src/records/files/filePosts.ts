import { getApiBase } from '@/core/backend/apiClient';
import type { ReadableAnswer } from '@/core/backend/envelope';
import { getNetToken } from '@/core/session/netToken';
import { uploadFile } from '@/platform/transfer';
import type { UploadOptions, UploadPart } from '@/platform/transfer/types';

/** Requests around files carry the token alone: an expired one is neither renewed nor reported. */
export async function bearer(): Promise<Record<string, string>> {
  const token = await getNetToken();
  return token ? { Authorization: `Bearer ${token}` } : {};
}

/** Sends one file of the phone to a path of the backend. */
export async function postFile(
  path: string,
  part: UploadPart & Pick<UploadOptions, 'fields' | 'signal'>,
): Promise<ReadableAnswer> {
  const { status, body } = await uploadFile(`${getApiBase()}${path}`, { ...part, headers: await bearer() });
  return { ok: status >= 200 && status < 300, status, json: async () => JSON.parse(body) as unknown };
}
