import { DAY_MS } from '@/core/lib/dateKeys';
import { jsonEntry } from '@/core/storage/jsonEntry';
import { decryptRecord, encryptRecord, preparePiiKey } from '@/records/base/piiCrypto';
import type { CustomerFields } from '@/records/base/types';

/**
 * The one unfinished customer that the form stored before there were drafts in the list. It is the first thing
 * to be deleted on a full phone.
 */
const LIFE_MS = 7 * DAY_MS;

interface KeptForm {
  customer: CustomerFields;
  savedAt: number;
}

const entry = jsonEntry<Partial<KeptForm>>('customer_draft', {
  empty: () => ({}),
  accepts: (value) => value !== null && typeof value === 'object',
});

/** Offered to features; none calls it. */
export async function saveCustomerDraft(customer: CustomerFields): Promise<void> {
  await preparePiiKey();
  await entry.write({ customer: encryptRecord(customer), savedAt: Date.now() });
}

/** Returns null when there is none, or only an old one. Offered to features; none calls it. */
export async function getCustomerDraft(): Promise<CustomerFields | null> {
  const { customer, savedAt = 0 } = await entry.read();
  if (!customer || Date.now() - savedAt > LIFE_MS) return null;
  await preparePiiKey();
  return decryptRecord(customer);
}

/** Fails if the entry can't be removed, so that a wipe notices. */
export const removeCustomerDraft = entry.remove;

export async function clearCustomerDraft(): Promise<void> {
  try {
    await entry.remove();
  } catch (error) {
    console.error('[Draft] Failed to clear draft:', error);
  }
}
