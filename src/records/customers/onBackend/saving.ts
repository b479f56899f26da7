import { makeId } from '@/core/lib/ids';
import { definedFields, trimmedText } from '@/records/base/fields';
import { isRemoteAddress, readSitePhotos, writeSitePhotos } from '@/records/base/sitePhotos';
import type { Customer, CustomerFields, VisitFields } from '@/records/base/types';
import {
  type DuplicateCheck,
  isPendingId,
  createsRecord,
  type NewSave,
  type Part,
  presentId,
  recordIdsRead,
  type Save,
  sendAgain,
  type Sent,
  storeAndSend,
} from '@/records/queue';
import { refuseSealedText } from '@/records/base/sealedText';

import { cachedCustomer } from './customerCache';
import { denormNetCustomer } from './customerMapping';
import {
  answers,
  CHANGE_PART,
  CREATE_PART,
  pendingCustomers,
  photoPart,
  withoutOwnPhotos,
} from './pendingQueue';
import { visitParts } from './visitParts';
import { withChanges } from './waiting';

/** Saves customers in the network edition. Each save is stored on the phone first, then sent. */

/** Everything that is saved for a customer by one press of a save button. */
export interface CustomerSaveRequest {
  /** Null for a new one. */
  id: string | null;
  /** The customer's name, for messages. */
  name?: string;
  /** All fields of a new customer, even if they complete a draft; otherwise only the changes. */
  fields?: CustomerFields;
  visits?: readonly VisitFields[];
  /** Files, bindings and marks that are saved along with it. */
  parts?: readonly Part[];
  /** Set if the form is for a visit. If the backend refuses the visit, the whole save counts as refused. */
  isVisitFirst?: boolean;
  /**
   * If the backend has refused a new customer before: whether this save fails when it does so again. The
   * customer's form then stays open, and saves everything again.
   */
  reportsRefusal?: boolean;
  /** The id for a new customer. It is the same each time a form is saved. */
  newId?: string;
  /** The id of the draft that is completed by this save. */
  draft?: string;
  /** Searches for duplicates of a new customer. */
  duplicateChecks?: readonly DuplicateCheck[];
}

export interface CustomerSaveResult extends Sent {
  customer: Customer;
  visitIds: string[];
}

const now = () => new Date().toISOString();
export const newCustomerId = (): string => makeId('pending', 9);

function recordParts({ id, newId = newCustomerId(), fields = {} }: CustomerSaveRequest): Part[] {
  if (id === null) {
    const body = denormNetCustomer(fields);
    refuseSealedText(body);
    return [{ kind: CREATE_PART, key: newId, data: withoutOwnPhotos(body) }, ...photoPart(newId, fields)];
  }
  const changes = definedFields(fields);
  if (Object.keys(changes).length === 0) return [];
  refuseSealedText(changes);
  const key = makeId('change', 9);
  const photos = photoPart(key, changes);
  // A photo in both parts would be shown twice.
  const data = { ...changes };
  if (photos.length > 0) {
    for (const field of ['site_photos', 'sitePhotos'])
      if (field in data) data[field] = writeSitePhotos(readSitePhotos(data[field]).filter(isRemoteAddress));
  }
  return [{ kind: CHANGE_PART, key, data }, ...photos];
}

/**
 * Returns a new customer as lists show it. Photos from this phone are left out, as they have a part of their
 * own.
 */
function viewOf(fields: CustomerFields = {}): CustomerFields {
  const { site_photos, sitePhotos, ...view } = definedFields(fields);
  const photos = readSitePhotos(site_photos ?? sitePhotos).filter(isRemoteAddress);
  return { ...view, ...(photos.length > 0 && { site_photos: writeSitePhotos(photos) }) };
}

interface Prepared {
  save: NewSave;
  visitIds: string[];
}

function prepared(request: CustomerSaveRequest): Prepared {
  const { visits = [], isVisitFirst, name, fields } = request;
  const own = recordParts(request);
  const id = request.id === null ? own[0]!.key : presentId(request.id);
  const entries = visits.map(visitParts);
  const ofVisits = entries.flat();
  const others = request.parts ?? [];
  const parts = isVisitFirst ? [...ofVisits, ...others, ...own] : [...own, ...ofVisits, ...others];
  const time = now();
  // The save contains the customer as it is known, so that it is still there after a restart without signal.
  const view =
    request.id === null
      ? { ...viewOf(fields), id, createdAt: time, updatedAt: time }
      : (cachedCustomer(id) ?? undefined);
  const shop = trimmedText(
    name ?? fields?.shop_sign_name ?? fields?.shopSignName ?? (view as Customer | undefined)?.shop_sign_name,
  );
  return {
    save: { id, name: shop || undefined, time, parts, view, draft: request.draft },
    visitIds: entries.map(([visit]) => visit!.key),
  };
}

/**
 * Stores the saves in one write and sends them. Waits about two seconds at most for all of them. If the backend
 * refuses a customer itself, `refusal` has the reason, and the save is no longer stored.
 */
export async function submitCustomerSaves(
  requests: readonly CustomerSaveRequest[],
): Promise<CustomerSaveResult[]> {
  await recordIdsRead();
  const all = requests.map(prepared);
  const results = await storeAndSend(
    pendingCustomers,
    all.filter(({ save }) => save.parts.length > 0).map(({ save }) => save),
    requests.flatMap(({ duplicateChecks = [] }) => duplicateChecks),
  );
  return all.map(({ save, visitIds }, index) => {
    const outcome = save.parts.length > 0 ? results.shift()! : { isWaiting: false, failures: [] };
    const answer = save.parts.flatMap(({ key }) => answers.get(key) ?? []).at(-1);
    const { id, fields: given = {} } = requests[index]!;
    const fields = id === null ? save.view : { ...save.view, ...definedFields(given) };
    const customer: Customer = { ...fields, ...answer, id: presentId(save.id) };
    if (outcome.isWaiting) customer._pendingSync = true;
    return { ...outcome, customer, visitIds: visitIds.map(presentId) };
  });
}

/** Returns the save of a new customer that the backend has refused. */
async function refusedCreate(id: string): Promise<Save | undefined> {
  const isIt = (save: Save) =>
    save.refused !== undefined && presentId(save.id) === presentId(id) && createsRecord(save);
  return isPendingId(presentId(id)) ? (await pendingCustomers.listStrict(isIt))[0] : undefined;
}

/**
 * Handles a save for a new customer that the backend has refused. The changes are merged into the customer,
 * which is sent again with everything that waits for it. The rest of the save follows.
 */
async function resendWithChanges(refused: Save, request: CustomerSaveRequest): Promise<CustomerSaveResult> {
  const { save, visitIds } = prepared({ ...request, id: refused.id });
  let view: Customer = { ...refused.view, id: refused.id };
  const changed = (before: Save, taken: readonly Part[]): Save => {
    const changes = taken.map(({ data }) => data);
    view = changes.reduce(withChanges, view);
    const { save: next } = prepared({ id: null, newId: refused.id, name: request.name, fields: view });
    const parts = [next.parts[0]!, ...before.parts.filter(({ kind }) => kind !== CREATE_PART)];
    return { ...before, name: next.name, view: next.view, parts };
  };
  const isChange = ({ kind }: Part) => kind === CHANGE_PART;
  const options = { behind: save, reportsRefusal: request.reportsRefusal === true };
  const result = await sendAgain(pendingCustomers, refused.key, changed, isChange, options).catch(
    async (refusal: unknown) => {
      // The form is still open. When it is saved again, it sends the same visit again.
      const sentKeys = new Set([...visitIds, ...(request.parts ?? []).map(({ key }) => key)]);
      const isSent = ({ key, after = '' }: Part) => sentKeys.has(key) || sentKeys.has(after);
      if (request.reportsRefusal) await pendingCustomers.changeParts((part) => (isSent(part) ? [] : part));
      throw refusal;
    },
  );
  return { ...result, customer: { ...view, id: presentId(refused.id) }, visitIds: visitIds.map(presentId) };
}

/** Handles a single save. Throws the reason if the backend refuses what the save is about. */
export async function submitCustomerSave(request: CustomerSaveRequest): Promise<CustomerSaveResult> {
  const refused = request.id === null ? undefined : await refusedCreate(request.id);
  const result = refused
    ? await resendWithChanges(refused, request)
    : (await submitCustomerSaves([request]))[0]!;
  if (result.refusal) throw result.refusal;
  return result;
}
