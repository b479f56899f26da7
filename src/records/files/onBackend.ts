import { apiFetch, askBackend, getApiBase } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { createSessionEndCheck } from '@/core/session/netToken';
import { fileInfo } from '@/platform/fileSystem';
import { answerOrLast, changeAnswers } from '@/records/base/answers/lastAnswers';
import { RefusedError } from '@/records/base/requests';
import type { CustomerFile } from '@/records/base/types';
import { isPendingId } from '@/records/queue';

import { addressOf, type ListKind, nameOf, typeOf } from './fileLists';
import { tokenHeader, postFile } from './filePosts';
import type { CompressedImage } from './imageCompression';
import { withSmallFile } from './keptFiles';

/** Requests for the files of a customer. */

type Kind = ListKind | 'photo';

const FILES = '/api/v1/customer-files';

interface NetFile {
  id: string;
  customerId: string;
  fileName: string;
  fileUrl: string;
  fileType: string;
  fileSize: number;
  createdAt: string;
}

const absolute = (url: string) => (/^https?:/i.test(url) ? url : `${getApiBase()}${url}`);

const fileFrom = (file: NetFile): CustomerFile => ({
  id: file.id,
  customer_id: file.customerId,
  file_name: file.fileName,
  file_uri: absolute(file.fileUrl),
  file_type: file.fileType,
  file_size: file.fileSize,
  created_at: file.createdAt,
});

const QUESTIONS = 'files';
const question = (customerId: string, kind: Kind) => `${QUESTIONS} ${kind} ${customerId}`;

async function fetchFiles(customerId: string, kind: Kind): Promise<NetFile[]> {
  const path = `${FILES}?customerId=${encodeURIComponent(customerId)}&kind=${kind}`;
  const first = await askBackend(path, { headers: await tokenHeader() });
  // After a pause, the token of the first request may have expired. Only `apiFetch` renews it.
  const answer = first.status === 401 ? await apiFetch(path) : first;
  const { data, msg } = await readEnvelope<NetFile[]>(answer);
  if (!answer.ok) throw new Error(msg || `HTTP ${answer.status}`);
  return Array.isArray(data) ? data : [];
}

/** Returns a customer's files of one kind. Throws if they can't be read. */
export const readNetFiles = async (customerId: string, kind: Kind): Promise<CustomerFile[]> =>
  isPendingId(customerId) ? [] : (await fetchFiles(customerId, kind)).map(fileFrom);

/** Reads files for a screen. While the backend doesn't answer, this returns the cached ones. */
export async function readShownNetFiles(
  customerId: string,
  kind: Kind,
): Promise<{ files: CustomerFile[]; isAnswered: boolean }> {
  if (isPendingId(customerId)) return { files: [], isAnswered: true };
  const ask = () => fetchFiles(customerId, kind);
  const { value, isAnswered } = await answerOrLast(question(customerId, kind), ask, { otherwise: () => [] });
  return { files: value.map(fileFrom), isAnswered };
}

function typeByName(name: string): string {
  if (/\.pdf$/i.test(name)) return 'application/pdf';
  return /\.png$/i.test(name) ? 'image/png' : 'image/jpeg';
}

/**
 * Uploads a file. Fails if the backend hasn't stored it. With `lookFirst`, checks whether an earlier attempt
 * without an answer has stored it.
 */
export async function postNetFile(
  customerId: string,
  kind: Kind,
  file: Partial<CustomerFile>,
  lookFirst: boolean,
): Promise<CustomerFile> {
  const hasSessionEnded = createSessionEndCheck();
  const name = nameOf(file) || `file_${Date.now()}`;
  const type = typeOf(file) || typeByName(name);
  const send = async ({ uri, changed, mime }: CompressedImage): Promise<NetFile> => {
    if (lookFirst) {
      const { size } = await fileInfo(uri);
      const there = (await fetchFiles(customerId, kind)).find(
        (one) => one.fileName === name && one.fileSize === size,
      );
      if (there) return there;
    }
    // A colleague may have signed in during that request, and the file would be sent in their name.
    if (hasSessionEnded()) throw new Error('登录已变更，文件未上传');
    const answer = await postFile(FILES, {
      uri,
      field: 'files',
      fileName: name,
      type: changed ? mime : type,
      fields: { customerId, kind },
    });
    const envelope = await readEnvelope<NetFile[]>(answer);
    const { data, msg } = envelope;
    const stored = Array.isArray(data) ? data[0] : undefined;
    if (!answer.ok || !stored)
      throw new RefusedError(msg || `HTTP ${answer.status}`, answer.status, envelope);
    changeAnswers<NetFile[]>(question(customerId, kind), (files) => [...files, stored]);
    return stored;
  };
  try {
    // The screens use "image" as the type of all pictures, which isn't a MIME type.
    return fileFrom(await withSmallFile(addressOf(file), send, type === 'image' ? undefined : type));
  } catch (error) {
    console.warn('[localCustomer] 附件上传失败:', error);
    throw error;
  }
}

/** Deletes a file. That also succeeds if the backend no longer knows it. */
export async function deleteNetFile(fileId: string): Promise<void> {
  const path = `${FILES}/${encodeURIComponent(fileId)}`;
  const answer = await askBackend(path, { method: 'DELETE', headers: await tokenHeader() });
  if (answer.ok || answer.status === 404) {
    changeAnswers<NetFile[]>(QUESTIONS, (files) => files.filter(({ id }) => id !== fileId));
    return;
  }
  const envelope = await readEnvelope(answer);
  throw new RefusedError(envelope.msg || `HTTP ${answer.status}`, answer.status, envelope);
}
