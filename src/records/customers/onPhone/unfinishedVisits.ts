import { jsonList } from '@/core/storage/jsonEntry';
import { keyValue } from '@/platform/keyValue';

/**
 * The customers whose visits are being changed. A change writes to several places; if the app ends in between,
 * the next start completes it.
 */
export const unfinishedVisits = jsonList<string>('unfinished_visits', { unreadableIsEmpty: true });

const change = (work: (ids: string[]) => string[]) =>
  unfinishedVisits
    .change(work, (key, text) => (text === '[]' ? keyValue.remove(key) : keyValue.set(key, text)))
    // If the phone is full, the change itself fails and reports it.
    .catch(() => undefined);

export const noteFinished = (customerIds: readonly string[]): Promise<unknown> =>
  change((ids) => ids.filter((id) => !customerIds.includes(id)));

export async function markedUnfinished<Result>(
  customerIds: readonly string[],
  work: () => Promise<Result>,
): Promise<Result> {
  await change((ids) => [...ids, ...customerIds]);
  try {
    return await work();
  } finally {
    await noteFinished(customerIds);
  }
}
