import { getAppMode } from '@/core/session/connectionMode';
import { trimmedText } from '@/records/base/fields';
import { batchDeleteLocalCustomers, deleteLocalCustomer, getLocalCustomers } from '@/records/customers';
import { removeFileListsOf } from '@/records/files/fileLists';
import { presentId } from '@/records/queue';
import { deleteRemindersOf, silenceFollowUp } from '@/records/reminders';

/**
 * The way to delete customers: with them go the user's reminders, their event in the phone's calendar and the bills and
 * contracts that the phone keeps. What cannot be removed of these does not stop the deletion.
 */

/**
 * Tells whether it was there. A refusal of the backend is an error with its text. A merge has handed the reminders over
 * before; what it has left there stays.
 */
export async function deleteCustomer(id: string, { isMerged = false } = {}): Promise<boolean> {
  const older = await olderEvents();
  const wasThere = await deleteLocalCustomer(id);
  if (wasThere) await removeBelongings([id], older);
  if (wasThere && !isMerged) await deleteRemindersOf([id, presentId(id)]).catch(note);
  return wasThere;
}

/** Answers how many were deleted; when the backend refused some, the call fails and says so. */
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

/** Older records of the phone name their event themselves. */
async function olderEvents(): Promise<Map<string, string>> {
  const customers = (await getAppMode()) === 'offline' ? await getLocalCustomers() : [];
  return new Map(customers.map(({ id, calendar_event_id }) => [id, trimmedText(calendar_event_id)]));
}

const note = (error: unknown) => console.warn('[localCustomer] 清理已删除客户的资料失败:', error);

async function removeBelongings(ids: readonly string[], older: ReadonlyMap<string, string>): Promise<void> {
  await removeFileListsOf(ids.map(presentId)).catch(note);
  for (const id of ids) await silenceFollowUp(id, older.get(id));
}
