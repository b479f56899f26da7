import { makeId } from '@/core/lib/ids';
import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { definedFields, trimmedText } from '@/records/base/fields';
import { refuseSealedChanges } from '@/records/base/sealedText';
import type { Customer, CustomerFields } from '@/records/base/types';
import { presentId, registerIdFollower } from '@/records/queue';

import { completedDrafts } from '../onBackend/pendingQueue';
import { DRAFT_STATUS, isLocalOnlyId, isDraftStatus } from './origin';
import { changeLocalCustomers, readLocalCustomersRaw } from './storedList';

/**
 * Drafts are customers that were saved unfinished. They stay on the phone in both editions. A draft of an
 * existing customer has its own id, and refers to the customer in `draft_of`.
 */
const DEFAULT_STATUS = '待跟进';

/** Fields that forms may spell in camel case. Drafts always use the snake-case name. */
const RESPELLED: Readonly<Record<string, string>> = {
  shop_sign_name: 'shopSignName',
  company_name: 'companyName',
  contact_name: 'contactName',
  business_type: 'businessType',
  visit_type: 'visitType',
  contract_date: 'contractDate',
  contract_expiry_date: 'contractExpiryDate',
  appointment_date: 'appointmentDate',
  custom_region: 'customRegion',
  site_photos: 'sitePhotos',
};

function draftRow(fields: CustomerFields): CustomerFields {
  const now = new Date().toISOString();
  const draft: CustomerFields = {
    ...fields,
    isDraft: true,
    status: DRAFT_STATUS,
    draft_intended_status:
      fields.status && !isDraftStatus(fields.status)
        ? fields.status
        : fields.draft_intended_status || DEFAULT_STATUS,
    createdAt: fields.createdAt || fields.created_at || now,
    created_at: fields.created_at || fields.createdAt || now,
    lastSavedAt: now,
  };
  for (const [name, twin] of Object.entries(RESPELLED)) draft[name] = fields[twin] ?? fields[name];
  return definedFields(draft);
}

/**
 * Tells whether two drafts are for different shops with the same name, for example branches of a chain. Their
 * contacts are compared by telephone number, or by name if a number is missing.
 */
function isOtherShop(row: Customer, draft: CustomerFields): boolean {
  const contact = row.phone && draft.phone ? 'phone' : 'contact_name';
  return [contact, 'address'].some((field) => {
    const [one, other] = [trimmedText(row[field]), trimmedText(draft[field])];
    return one !== '' && other !== '' && one !== other;
  });
}

/**
 * Returns the stored row that a draft replaces: the one with its id, otherwise one with the same shop name
 * among the account's drafts of new customers.
 */
function rowFor(
  list: readonly Customer[],
  draft: CustomerFields,
  original: string | null,
): Customer | undefined {
  if (original) return list.find((row) => row.draft_of === original);
  const byId = draft.id ? list.find((row) => row.id === draft.id) : undefined;
  return byId ?? sameNewIn(list, draft);
}

const sameNewIn = (list: readonly Customer[], draft: CustomerFields): Customer | undefined =>
  list.find(
    (row) =>
      draft.shop_sign_name &&
      row.shop_sign_name === draft.shop_sign_name &&
      (row.isDraft || row.status === 'draft') &&
      !row.draft_of &&
      row.account === draft.account &&
      !isOtherShop(row, draft),
  );

/** Returns the draft of a new customer that this one would replace. */
export async function findSameNewDraft(draft: CustomerFields): Promise<Customer | undefined> {
  const completed = await completedDrafts();
  const drafts = (await readLocalCustomersRaw()).filter(({ id }) => !completed.has(id));
  return sameNewIn(drafts, { ...draft, account: await currentAccount() });
}

/** Fails when the draft could not be stored. */
export async function saveDraftCustomer(customer: CustomerFields): Promise<void> {
  try {
    const id = customer.id ? presentId(String(customer.id)) : '';
    const isOnBackend = id !== '' && !isLocalOnlyId(id) && (await getAppMode()) === 'network';
    const draft = draftRow({ ...customer, account: await currentAccount() });
    const completed = await completedDrafts();
    await changeLocalCustomers((list) => {
      const isFinished = list.some((row) => row.id === id && !row.isDraft && !isDraftStatus(row.status));
      const original = isOnBackend || isFinished ? id : null;
      // A completed draft is deleted once its save has arrived, along with what would be added to it.
      const open = list.filter((row) => !completed.has(row.id));
      const row = rowFor(open, draft, original);
      if (row) {
        refuseSealedChanges(row, draft);
        const { createdAt = draft.createdAt, created_at = draft.created_at, account } = row;
        return list.map((other) =>
          other === row ? { ...row, ...draft, id: row.id, createdAt, created_at, account } : other,
        );
      }
      if (original) return [...list, { ...draft, id: makeId('draft', 9), draft_of: original }];
      return [...list, { ...draft, id: id || makeId('draft', 9) }];
    });
  } catch (error) {
    console.error('[Draft] Failed to save draft customer:', error);
    throw error;
  }
}

/** When a customer created without network gets its backend id, drafts that refer to it are updated. */
registerIdFollower(() =>
  changeLocalCustomers((list) => {
    const isOld = ({ draft_of }: Customer) => Boolean(draft_of && presentId(draft_of) !== draft_of);
    if (!list.some(isOld)) return list;
    return list.map((row) => (isOld(row) ? { ...row, draft_of: presentId(row.draft_of!) } : row));
  }),
);

/**
 * Tells whether a draft can only be opened in its form. The backend doesn't know it: it would refuse a visit,
 * and saving would delete the draft while its page is open.
 */
export const opensOnlyInForm = async (id: string): Promise<boolean> =>
  isLocalOnlyId(id) &&
  (await getAppMode()) === 'network' &&
  (await readLocalCustomersRaw()).some((row) => row.id === id && isDraftStatus(row.status));

/** Returns the customers behind the selected rows. A customer's unfinished changes have a row of their own. */
export async function customerIdsOfRows(rowIds: readonly string[]): Promise<string[]> {
  const rows = await readLocalCustomersRaw().catch(() => []);
  const originals = new Map(rows.map(({ id, draft_of }) => [id, draft_of]));
  return [...new Set(rowIds.map((id) => originals.get(id) || id))];
}
