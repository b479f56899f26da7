import { calendar } from '@/platform/calendar';
import { trimmedText } from '@/records/base/fields';
import {
  batchDeleteLocalCustomers,
  deleteLocalCustomer,
  getLocalCustomers,
  isOffline,
} from '@/records/customers';
import { removeFileListsOf } from '@/records/files/fileLists';
import { presentId } from '@/records/queue';
import { clearCalendarSync, eventIdOf, getCalendarSyncMap } from '@/records/reminders';

/**
 * The way to delete customers: with them go their event in the phone's calendar and the bills and contracts that the
 * phone keeps. What cannot be removed of these does not stop the deletion.
 */

/** Tells whether it was there. A refusal of the backend is an error with its text. */
export async function deleteCustomer(id: string): Promise<boolean> {
  const older = await olderEvents();
  const wasThere = await deleteLocalCustomer(id);
  if (wasThere) await removeBelongings([id], older);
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
  }
}

/** Older records of the phone name their event themselves. */
async function olderEvents(): Promise<Map<string, string>> {
  const customers = (await isOffline()) ? await getLocalCustomers() : [];
  return new Map(customers.map(({ id, calendar_event_id }) => [id, trimmedText(calendar_event_id)]));
}

async function removeBelongings(ids: readonly string[], older: ReadonlyMap<string, string>): Promise<void> {
  const note = (error: unknown) => console.warn('[localCustomer] 清理已删除客户的资料失败:', error);
  await removeFileListsOf(ids.map(presentId)).catch(note);
  const recorded = await getCalendarSyncMap();
  for (const id of ids) {
    const eventId = eventIdOf(recorded, id) || older.get(id);
    if (!eventId) continue;
    await calendar.deleteEvent(eventId).catch(note);
    await clearCalendarSync(id);
  }
}
