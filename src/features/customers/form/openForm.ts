import { NoAnswerError } from '@/core/backend/apiClient';
import { todayKey } from '@/core/lib/dateKeys';
import { parseJson } from '@/core/lib/json';
import { changedFields } from '@/records/base/changes';
import { storedRemark } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import {
  findSameNewDraft,
  getLocalVisits,
  readLocalCustomersRaw,
  storedCustomers,
  uploadedAs,
} from '@/records/customers';
import { readShownFiles } from '@/records/files/customerFiles';
import { readLead } from '@/records/leads';
import { presentId } from '@/records/queue';

import { type CustomerForm, draftFrom, type FormChanges, newCustomerForm } from './customerFormState';
import { besides, FormFields, LISTS, TOGETHER } from './FormFields';
import { missingIn } from './formRules';
import { formFromCustomer, formFromLead, isDraft, visitHistory } from './loadedForm';

/** The stored customer behind a form, as far as saving has to know it. */
export interface EditedCustomer {
  id: string;
  isDraft: boolean;
  /** The draft of a customer that was never saved: saving it makes one. */
  isNew: boolean;
  /** Then: a visit to it was noted already, so that it needs no first note. */
  isVisited: boolean;
  /** The backend has not taken it: it is sent again by a save, also of an unchanged form. */
  isRefused: boolean;
  /** The customer whose draft it is. */
  draftOf: string | null;
  /** Without what waits in the draft; for a new one as its form began. */
  stored: CustomerForm;
  /** The same as far as it was read: nobody may know of files just now. */
  known: FormChanges;
  /** Former visits, shown in the form in place of a missing remark. */
  history: string;
  /** The draft has a day of its own. */
  isDated: boolean;
  createdBy: string;
  /** In epoch milliseconds; now, while a change of this phone waits. */
  changedAt: number;
  /** Older records name their event of the phone's calendar themselves. */
  calendarEventId: string;
}

/** The lead or photo that a new customer is made from: after the save it names the customer. */
export interface FormOrigin {
  leadId?: string;
  photoRecordId?: string;
}

/** What a draft keeps of its form beside the customer's own fields and the files. */
export interface DraftForm {
  origin: FormOrigin;
  /** What stood in the fields that differ by now. */
  untouched: FormChanges;
  /** The fields that the form has filled in by itself. */
  suggested: readonly (keyof CustomerForm)[];
  /** What customers have no fields for: how the position was found, or the visit's day where it has one of its own. */
  more: FormChanges;
}

/** What the form of a stored customer or draft is filled in with. */
export interface Filling {
  form: CustomerForm;
  /** What it fills in by itself beside that. */
  suggested: FormChanges;
  edited: EditedCustomer;
  origin: FormOrigin;
}

export interface OpenedCustomer extends Filling {
  /** False while the backend has not answered: then it is the customer as it was read before. */
  isReached: boolean;
  /** False while nobody can tell whether it has bills or contracts besides those in the form. */
  areFilesKnown: boolean;
}

/** What the user has noted: the former visits stand in the form only to be read. */
export const ownNote = ({ content }: CustomerForm, edited: EditedCustomer | null): string =>
  content.replace(edited?.history.trim() ?? '', '').trim();

/** For parts of the form that it can do without. */
async function readOr<Value>(work: Promise<Value>, otherwise: Value, failure: string): Promise<Value> {
  try {
    return await work;
  } catch (error) {
    console.warn(failure, error);
    return otherwise;
  }
}

/** Offline a customer that was completed from a draft keeps its id; a later draft of it is no new customer. */
const isNewDraft = (customer: Customer): boolean =>
  isDraft(customer) && customer.id.startsWith('draft_') && !customer.draft_of && !customer.last_edited_at;

const readFiles = (id: string) => Promise.all([readShownFiles(id, 'bill'), readShownFiles(id, 'contract')]);

/** Asked side by side with the customer: a silent backend holds the form up once. */
const askForRest = (id: string) =>
  void Promise.allSettled([readFiles(id), getLocalVisits(id, { withImages: false })]);

/** A draft keeps its own place, and what tells of its own visit. To files, what came since is added. */
const ITS_OWN = Object.fromEntries(
  [...TOGETHER.flat(), ...LISTS, 'content', 'visitType'].map((name) => [name, true]),
);
/** An appointment, and what a customer pays: of either, all counts that was entered last, or nothing. */
const GROUPS = [
  ['followUpDate', 'followUpTime'],
  ['pricingMode', 'fixedPrice', 'peakPrice', 'flatPrice', 'valleyPrice', 'sharpPeakPrice', 'deepValleyPrice'],
] as const;

/** A draft is a form that its user has left: the customer as it is `now` comes in like a late answer. */
function leftForm(draft: Customer, now: FormChanges, edited: EditedCustomer): Filling {
  const left = (parseJson(draft.draft_form) ?? {}) as Partial<DraftForm>;
  const stored = formFromCustomer(draft);
  const { latitude, longitude } = stored;
  // A visit or a photo may have found its place since.
  const isFound = latitude !== null && latitude !== left.more?.latitude;
  const own = {
    ...newCustomerForm(),
    ...stored,
    ...left.more,
    ...(isFound && { latitude, longitude, reach: null, formerAddress: null }),
    bills: draft.draft_bills ?? [],
    contracts: draft.draft_contracts ?? [],
  };
  // One out of an older backup doesn't tell: it was entered whole, but where the customer itself is the draft.
  const unknown = edited.isNew || draft.draft_of ? newCustomerForm() : {};
  const { origin = {}, untouched = unknown } = left;
  const suggested = Object.fromEntries((left.suggested ?? []).map((name) => [name, own[name]]));
  const fields = new FormFields({ ...own, ...untouched });
  // What was entered last counts: who has corrected a number or signed the customer since then is not undone.
  const isOlder = left.untouched && edited.changedAt >= timeOf(draft.lastSavedAt);
  const later = isOlder ? besides(changedFields(now, fields.untouched, GROUPS), ITS_OWN) : {};
  // Nor does an appointment that has passed take the place of one that still stands.
  const { followUpDate } = own;
  const isPast = followUpDate && followUpDate < todayKey() && followUpDate < (now.followUpDate ?? '');
  const standing = isPast && { followUpDate, followUpTime: '' };
  fields.change(besides(own, { ...suggested, ...later, ...standing }));
  fields.suggest(suggested);
  fields.fill(now, uploadedAs(draft.draft_of || draft.id));
  const isAsStored = fields.current().status === fields.untouched.status;
  if (draft.draft_of && isAsStored) fields.suggest(missingIn(fields.current()));
  return {
    form: fields.withoutSuggestions,
    suggested: fields.suggested,
    origin,
    edited: {
      ...edited,
      id: draft.id,
      isDraft: true,
      draftOf: draft.draft_of || null,
      stored: fields.untouched,
      isDated: left.more?.visitDate !== undefined,
    },
  };
}

/** What waits in the draft whose place that of this form would take; null without one. */
export async function earlierDraft(
  form: CustomerForm,
  edited: EditedCustomer | null,
): Promise<Filling | null> {
  if (!edited) {
    const same = await findSameNewDraft(draftFrom(form));
    return same ? loadCustomerData(same.id) : null;
  }
  const drafts = edited.isDraft ? [] : await readLocalCustomersRaw();
  const draft = drafts.find(({ draft_of }) => draft_of === presentId(edited.id));
  return draft ? leftForm(draft, edited.known, edited) : null;
}

/** Null when there is no such customer; fails when only the backend could tell, and does not. */
export async function loadCustomerData(id: string): Promise<OpenedCustomer | null> {
  askForRest(id);
  const read = await storedCustomers.readCustomer(id);
  const record = read.customer;
  if (!record && !read.isReached) throw new NoAnswerError();
  if (!record) return null;

  // Visits and files belong to the customer itself, not to the draft of its changes.
  const owner = record.draft_of || record.id;
  if (record.draft_of) askForRest(owner);
  const { customer, isReached } = record.draft_of ? await storedCustomers.readCustomer(owner) : read;
  const isNew = isNewDraft(record);
  const remark = storedRemark(customer ?? record);
  const [files, visits] = await Promise.all([
    readOr(readFiles(owner), [null, null], '[CustomerEdit] load bills/contracts failed'),
    isNew || remark
      ? []
      : readOr(getLocalVisits(owner, { withImages: false }), [], '[CustomerEdit] load visits failed'),
  ]);
  const history = visitHistory(visits);
  const now: FormChanges = {
    ...(customer && !isNew && { ...formFromCustomer(customer), content: remark || history }),
    // A draft knows those that the customer had, where nobody else does just now.
    ...(files[0] && { bills: files[0] }),
    ...(files[1] && { contracts: files[1] }),
  };
  const form = { ...newCustomerForm(), ...now };
  const edited: EditedCustomer = {
    id,
    isDraft: isDraft(record),
    isNew,
    isVisited: Boolean(record.onsite_visit_count || record.phone_visit_count),
    isRefused: record._refused !== undefined,
    draftOf: null,
    stored: form,
    known: now,
    history,
    isDated: false,
    createdBy: trimmedText(record.created_by || record.createdBy),
    changedAt: customer?._pendingSync ? Date.now() : timeOf(customer?.updatedAt || customer?.updated_at),
    calendarEventId: trimmedText(record.calendar_event_id),
  };
  return {
    isReached,
    areFilesKnown: !files.includes(null),
    ...(edited.isDraft
      ? leftForm(record, now, edited)
      : { form, suggested: missingIn(form), origin: {}, edited }),
  };
}

/** The same for a lead that becomes a customer. */
export async function loadConvertSource(id: string): Promise<CustomerForm | null> {
  const { lead, isReached } = await readLead(id);
  if (!lead && !isReached) throw new NoAnswerError();
  return lead && { ...newCustomerForm(), ...formFromLead(lead) };
}
