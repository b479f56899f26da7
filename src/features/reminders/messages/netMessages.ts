import { apiFetch } from '@/core/backend/apiClient';
import { listOf, readEnvelope } from '@/core/backend/envelope';
import { type Fields, firstNonEmpty, firstNonNull, hasValue } from '@/records/base/fields';
import { requestOptions } from '@/records/base/requests';

/** Requests for the backend's messages. They throw without network. */

export interface NetMessage {
  id: string;
  type: string;
  title: string;
  content: string;
  isRead: boolean;
  isBroadcast: boolean;
  createdAt?: string;
  customerId?: string | number;
}

const MESSAGES = '/api/v1/messages';
const messagePath = (id: string) => `${MESSAGES}/${encodeURIComponent(id)}`;
const firstPage = (size: number) => apiFetch(`${MESSAGES}?page=1&pageSize=${size}`);

export const MESSAGE_PAGE_SIZE = 50;

const readNetMessage = (net: Fields): NetMessage => ({
  id: String(net.id),
  type: String(net.type || 'system'),
  title: String(net.title ?? ''),
  content: String(net.content ?? ''),
  isRead: Boolean(firstNonNull(net, 'is_read', 'isRead')),
  isBroadcast: net.is_broadcast === true || !hasValue(net.user_id),
  createdAt: firstNonEmpty(net, 'created_at', 'createdAt') as string | undefined,
  customerId: firstNonEmpty(net, 'customerId', 'customer_id') as string | number | undefined,
});

const hasId = (net: Fields | null | undefined): net is Fields => hasValue(net?.id);

/** Returns the newest messages; none when the backend refuses. */
export async function listNetMessages(count: number): Promise<NetMessage[]> {
  const answer = await firstPage(count);
  if (!answer.ok) return [];
  const { data } = await readEnvelope<Fields>(answer);
  return listOf<Fields>(data?.records ?? data?.list)
    .filter(hasId)
    .map(readNetMessage);
}

/** Returns the number of unread messages; null when the backend doesn't tell. */
export async function countUnreadNetMessages(): Promise<number | null> {
  const { code, data } = await readEnvelope<Fields>(await firstPage(MESSAGE_PAGE_SIZE));
  if (code !== 200) return null;
  if (Number.isFinite(data?.unread)) return data?.unread as number;
  const list = data?.list ?? data?.records ?? data;
  return Array.isArray(list) ? list.map(readNetMessage).filter(({ isRead }) => !isRead).length : null;
}

export async function getNetMessage(id: string): Promise<NetMessage | null> {
  const answer = await apiFetch(messagePath(id));
  const { data } = await readEnvelope<Fields>(answer);
  return answer.ok && hasId(data) ? readNetMessage(data) : null;
}

export async function markServerMessagesRead(ids: readonly string[]): Promise<void> {
  await apiFetch(`${MESSAGES}/read`, requestOptions('POST', { ids }));
}

/**
 * Deletes a message. Returns whether it is gone, which is also true for one that the backend no longer knows.
 */
export async function deleteNetMessage(id: string): Promise<boolean> {
  const answer = await apiFetch(messagePath(id), requestOptions('DELETE'));
  return answer.status === 404 || (answer.ok && (await readEnvelope(answer)).code === 200);
}
