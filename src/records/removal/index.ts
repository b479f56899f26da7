import { getAppMode } from '@/core/session/connectionMode';
import { trimmedText } from '@/records/base/fields';
import { batchDeleteLocalCustomers, deleteLocalCustomer, getLocalCustomers } from '@/records/customers';
import { removeFileListsOf } from '@/records/files/fileLists';
import { presentId } from '@/records/queue';
import { deleteRemindersOf, silenceFollowUp } from '@/records/reminders';

/**
 * Deletes customers with everything that belongs to them: the user's reminders, the event in the phone's
 * calendar, and bills and contracts on the phone. If some of this can't be removed, the customer is still
 * deleted.
 */

/**
 * Deletes a customer and returns whether it existed. If the backend refuses, this fails with its reason. Set
 * `isMerged` after a merge, which has already moved the reminders; any that are left stay.
 */
export async function deleteCustomer(id: string, { isMerged = false } = {}): Promise<boolean> {
  const older = await olderEvents();
  const wasThere = await deleteLocalCustomer(id);
  if (wasThere) await removeBelongings([id], older);
  if (wasThere && !isMerged) await deleteRemindersOf([id, presentId(id)]).catch(note);
  return wasThere;
}

/**
 * Deletes several customers and returns how many were deleted. Fails with a message if the backend refuses
 * some.
 */
export async function deleteCustomers(ids: readonly string[]): Promise<number> {
  const older = await olderEvents();
  let gone: readonly string[] = [];
  try {
    return await batchDeleteLocalCustomers(ids, (more) => (gone = [...gone, ...more]));
  } finally {
    await removeBelongings(gone, older);
    if (gone.length > 0) await deleteRemindersOf([...gone, ...gone.map(presentId)]).catch(note);
  }
}

/** Returns the calendar events that are named in older customer records on the phone. */
async function olderEvents(): Promise<Map<string, string>> {
  const customers = (await getAppMode()) === 'offline' ? await getLocalCustomers() : [];
  return new Map(customers.map(({ id, calendar_event_id }) => [id, trimmedText(calendar_event_id)]));
}

const note = (error: unknown) => console.warn('[localCustomer] 清理已删除客户的资料失败:', error);

async function removeBelongings(ids: readonly string[], older: ReadonlyMap<string, string>): Promise<void> {
  await removeFileListsOf(ids.map(presentId)).catch(note);
  for (const id of ids) await silenceFollowUp(id, older.get(id));
}
