import { isRecord } from '@/core/lib/json';
import type { Fields } from '@/records/base/fields';
import { readSitePhotoEntries } from '@/records/base/sitePhotos';
import {
  isDraftStatus,
  isLocalOnlyId,
  isUnsentId,
  pendingCustomers,
  readLocalCustomersRaw,
} from '@/records/customers';
import { isPendingId, makesRecord, presentId, recordIdsRead } from '@/records/queue';

import { addressIn } from './addresses';
import { appendLocalData } from './importing';
import { isThere } from './pictures';

/** Unfinished customers stay on the phone, also when a backup's customers go to the backend. */

/**
 * In a backup of any version and phone. Finished ones of the offline edition keep the id of their draft, and the backend
 * has some that earlier imports gave it as drafts.
 */
function isUnfinished(row: Fields): boolean {
  if (isPendingId(String(row.id))) return false;
  const isMarked = Boolean(row.isDraft) || isDraftStatus(row.status);
  return Boolean(row.draft_of) || (isMarked && (Boolean(row.lastSavedAt) || !('ownerUserId' in row)));
}

/** What the backend is to get, and the drafts. A new customer that still waits on this phone is sent from its queue. */
export async function divideCustomers(
  rows: readonly unknown[],
): Promise<{ customers: unknown[]; drafts: Fields[] }> {
  const waiting = new Set((await pendingCustomers.list(makesRecord)).map(({ id }) => id));
  const drafts = rows.filter(isRecord).filter(isUnfinished);
  const staying = new Set<unknown>(drafts);
  const isSent = (row: unknown) => !staying.has(row) && !(isRecord(row) && waiting.has(String(row.id)));
  return { customers: rows.filter(isSent), drafts };
}

/** Earlier versions gave the draft of a customer that customer's id. One that no backend knows begins anew. */
function asDraftHere(row: Fields): Fields & { id: string; draft_of?: string } {
  const id = String(row.id);
  const isOwnId = isLocalOnlyId(id);
  const original = String(row.draft_of || (isOwnId ? '' : id));
  const isKnown = original !== '' && !isUnsentId(original);
  return {
    ...row,
    id: isOwnId ? id : `draft_${id}`,
    draft_of: isKnown ? original : undefined,
    site_photos: readSitePhotoEntries(row.site_photos),
  };
}

/**
 * The pictures of the archive are not restored here. A file that is missing could never be sent, and would hold up all
 * later ones of its customer.
 */
async function withoutLostFiles(draft: Fields): Promise<Fields> {
  const left: Record<string, unknown> = { ...draft };
  for (const [name, value] of Object.entries(draft)) {
    if (!Array.isArray(value)) continue;
    const areHere = await Promise.all(value.map((entry) => isThere(addressIn(entry) ?? '')));
    left[name] = value.filter((_, index) => areHere[index]);
  }
  return left;
}

/** Adds those of another phone, or that are gone from this one; what it has, or has sent since, stays as it is. */
export async function keepDrafts(drafts: readonly Fields[]): Promise<void> {
  if (drafts.length === 0) return;
  await recordIdsRead();
  const begun = new Set((await readLocalCustomersRaw()).map(({ draft_of }) => draft_of));
  const isLacking = ({ id, draft_of }: ReturnType<typeof asDraftHere>) =>
    presentId(id) === id && !(draft_of && begun.has(draft_of));
  const lacking = await Promise.all(drafts.map(asDraftHere).filter(isLacking).map(withoutLostFiles));
  await appendLocalData({ customers: lacking });
}
