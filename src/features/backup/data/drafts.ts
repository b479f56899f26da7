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
import { createsRecord, isPendingId, presentId, recordIdsRead } from '@/records/queue';

import { addressIn } from './addresses';
import { appendLocalData } from './importing';
import { isThere } from './pictures';

/** Unfinished customers stay on the phone, also when a backup's customers go to the backend. */

/**
 * Tells whether a customer in a backup is a draft. The id alone doesn't tell, since finished customers can keep
 * that of their draft; nor does the status, since earlier imports have sent drafts to the backend.
 */
function isUnfinished(row: Fields): boolean {
  if (isPendingId(String(row.id))) return false;
  const isMarked = Boolean(row.isDraft) || isDraftStatus(row.status);
  return Boolean(row.draft_of) || (isMarked && (Boolean(row.lastSavedAt) || !('ownerUserId' in row)));
}

/**
 * Separates customers for the backend from drafts. New customers that still wait on this phone are left out,
 * since they are uploaded anyway.
 */
export async function divideCustomers(
  rows: readonly unknown[],
): Promise<{ customers: unknown[]; drafts: Fields[] }> {
  const waiting = new Set((await pendingCustomers.list(createsRecord)).map(({ id }) => id));
  const drafts = rows.filter(isRecord).filter(isUnfinished);
  const staying = new Set<unknown>(drafts);
  const isSent = (row: unknown) => !staying.has(row) && !(isRecord(row) && waiting.has(String(row.id)));
  return { customers: rows.filter(isSent), drafts };
}

/**
 * Converts a draft from a backup for this phone. In earlier versions it had the id of its customer. If no
 * backend knows that customer, the draft becomes that of a new one.
 */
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
 * Removes missing files from a draft, since the pictures of the archive aren't restored here. They could never
 * be uploaded, and would block all later uploads of the customer.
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

/** Adds drafts that this phone doesn't have. Those that it has, or has uploaded since, stay as they are. */
export async function keepDrafts(drafts: readonly Fields[]): Promise<void> {
  if (drafts.length === 0) return;
  await recordIdsRead();
  const begun = new Set((await readLocalCustomersRaw()).map(({ draft_of }) => draft_of));
  const isLacking = ({ id, draft_of }: ReturnType<typeof asDraftHere>) =>
    presentId(id) === id && !(draft_of && begun.has(draft_of));
  const lacking = await Promise.all(drafts.map(asDraftHere).filter(isLacking).map(withoutLostFiles));
  await appendLocalData({ customers: lacking });
}
