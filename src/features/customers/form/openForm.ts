import { NoAnswerError } from '@/core/backend/apiClient';
import { todayKey } from '@/core/lib/dateKeys';
import { parseJson } from '@/core/lib/json';
import { changedFields } from '@/records/base/changes';
import { storedRemark } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import type { Customer } from '@/records/base/types';
import { addressAfterUpload, findSameNewDraft, getLocalVisits, storedCustomers } from '@/records/customers';
import { readShownFiles } from '@/records/files/customerFiles';
import { readLead } from '@/records/leads';

import { type CustomerForm, draftFrom, type FormChanges, newCustomerForm } from './customerFormState';
import { FormFields, LIST_FIELDS, omitFields, TOGETHER } from './FormFields';
import { defaultsForMissing } from './formRules';
import { formFromCustomer, formFromLead, isDraft, visitHistory } from './loadedForm';

/** What a save needs to know about the stored customer behind the form. */
export interface EditedCustomer {
  id: string;
  isDraft: boolean;
  /** A draft of a customer that was never saved; saving it creates the customer. */
  isNew: boolean;
  /** A visit to the new customer is already recorded, so no note is required. */
  isVisited: boolean;
  /** The backend has refused an earlier save. Saving sends it again, even if the form is unchanged. */
  isRefused: boolean;
  /** Id of the customer that this draft changes. */
  draftOf: string | null;
  /** The form as stored, without the draft's changes. For a new customer, the form as it began. */
  stored: CustomerForm;
  /** The part of `stored` that could be read; files may be unavailable at the moment. */
  known: FormChanges;
  /** Visit history, which the form shows in place of a missing remark. */
  history: string;
  /** The draft has its own visit date. */
  hasOwnDate: boolean;
  createdBy: string;
  /** Time of the last change in epoch milliseconds; the current time while a change waits to be uploaded. */
  changedAt: number;
  /** Older records hold the id of their calendar event themselves. */
  calendarEventId: string;
}

/** The lead or photo that a new customer is created from. It is linked to the customer after the save. */
export interface FormOrigin {
  leadId?: string;
  photoRecordId?: string;
}

/** What a draft stores of its form in addition to the customer's fields and files. */
export interface DraftForm {
  origin: FormOrigin;
  /** Baseline values of the fields that were changed. */
  baseline: FormChanges;
  /** The fields that the form has filled in by itself. */
  suggested: readonly (keyof CustomerForm)[];
  /** Values that customers have no field for, such as the accuracy of the position or a chosen visit date. */
  more: FormChanges;
}

/** What the form is filled with when a stored customer or draft is opened. */
export interface FormContents {
  form: CustomerForm;
  /** Defaults that the form adds by itself. */
  suggested: FormChanges;
  edited: EditedCustomer;
  origin: FormOrigin;
}

export interface OpenedCustomer extends FormContents {
  /** False while the customer comes from the cache because the backend hasn't answered. */
  isReached: boolean;
  /** False while the customer may have bills or contracts that the form doesn't show. */
  areFilesKnown: boolean;
}

/**
 * Returns the note without the visit history, which the form only displays. If the user has changed a visit in
 * it, only that one counts as a note.
 */
export function ownNote({ content }: CustomerForm, edited: EditedCustomer | null): string {
  const history = edited?.history ?? '';
  // A visit may have several lines, or only its title.
  const visits = history ? history.split(/\n(?=\[)/) : [];
  const shown = `\n${content.replace(history.trim(), '')}\n`;
  return visits.reduce((note, visit) => note.replace(`\n${visit}\n`, '\n'), shown).trim();
}

/** Reads an optional part of the form. Returns `otherwise` when that fails. */
async function readOr<Value>(work: Promise<Value>, otherwise: Value, failure: string): Promise<Value> {
  try {
    return await work;
  } catch (error) {
    console.warn(failure, error);
    return otherwise;
  }
}

/**
 * Tells whether this is a draft of a customer that was never saved. The id alone doesn't tell: offline, a
 * customer completed from a draft keeps its id, and may have a later draft.
 */
const isNewDraft = (customer: Customer): boolean =>
  isDraft(customer) && customer.id.startsWith('draft_') && !customer.draft_of && !customer.last_edited_at;

const readFiles = (id: string) => Promise.all([readShownFiles(id, 'bill'), readShownFiles(id, 'contract')]);

/** Requests files and visits with the customer, so that the form waits for a silent backend only once. */
const askForRest = (id: string) =>
  void Promise.allSettled([readFiles(id), getLocalVisits(id, { withImages: false })]);

/** Fields in which a draft ignores later changes to the customer: its place and its visit. Files are merged. */
const ITS_OWN = Object.fromEntries(
  [...TOGETHER.flat(), ...LIST_FIELDS, 'content', 'visitType'].map((name) => [name, true]),
);
/** Fields that are taken over only as a group: the next follow-up, and the prices. */
const GROUPS = [
  ['followUpDate', 'followUpTime'],
  ['pricingMode', 'fixedPrice', 'peakPrice', 'flatPrice', 'valleyPrice', 'sharpPeakPrice', 'deepValleyPrice'],
] as const;

/** Restores the form from a draft and merges in the customer's current values, `now`. */
function contentsFromDraft(draft: Customer, now: FormChanges, edited: EditedCustomer): FormContents {
  const saved = (parseJson(draft.draft_form) ?? {}) as Partial<DraftForm>;
  const stored = formFromCustomer(draft);
  // The draft's date belongs to the first visit, which has been recorded since.
  if (edited.isNew && edited.isVisited && !stored.content) delete saved.more?.visitDate;
  const { latitude, longitude } = stored;
  // A visit or photo may have located the customer since the draft was saved.
  const isFound = latitude !== null && latitude !== saved.more?.latitude;
  const own = {
    ...newCustomerForm(),
    ...stored,
    ...saved.more,
    ...(isFound && { latitude, longitude, reach: null, formerAddress: null }),
    // Never from `saved`: in a forged backup, it could name the app's private files, which would be uploaded.
    sitePhotos: stored.sitePhotos ?? [],
    bills: draft.draft_bills ?? [],
    contracts: draft.draft_contracts ?? [],
  };
  // Drafts from older backups lack the baseline. Everything in them counts as entered, unless the customer's
  // own record is the draft.
  const unknown = edited.isNew || draft.draft_of ? newCustomerForm() : {};
  const { origin = {}, baseline = unknown } = saved;
  const suggested: FormChanges = Object.fromEntries((saved.suggested ?? []).map((name) => [name, own[name]]));
  // Removing a suggestion brings back the baseline, which is from `saved`.
  for (const list of LIST_FIELDS) delete suggested[list];
  const fields = new FormFields({ ...own, ...baseline });
  // The later change wins, so that a draft doesn't undo a corrected number or a newer signature.
  const isOlder = saved.baseline && edited.changedAt >= timeOf(draft.lastSavedAt);
  const later = isOlder ? omitFields(changedFields(now, fields.baseline, GROUPS), ITS_OWN) : {};
  // A follow-up in the draft that has passed doesn't replace a later one of the customer.
  const { followUpDate } = own;
  const isPast = followUpDate && followUpDate < todayKey() && followUpDate < (now.followUpDate ?? '');
  const outdated = isPast && { followUpDate, followUpTime: '' };
  fields.change(omitFields(own, { ...suggested, ...later, ...outdated }));
  fields.suggest(suggested);
  fields.fill(now, addressAfterUpload(draft.draft_of || draft.id));
  const isAsStored = fields.current().status === fields.baseline.status;
  if (draft.draft_of && isAsStored) fields.suggest(defaultsForMissing(fields.current()));
  return {
    form: fields.withoutSuggestions,
    suggested: fields.suggested,
    origin,
    edited: {
      ...edited,
      id: draft.id,
      isDraft: true,
      draftOf: draft.draft_of || null,
      stored: fields.baseline,
      hasOwnDate: saved.more?.visitDate !== undefined,
    },
  };
}

/** Returns the draft that would be replaced if this form were saved as one, or null. */
export async function earlierDraft(
  form: CustomerForm,
  edited: EditedCustomer | null,
): Promise<FormContents | null> {
  if (!edited) {
    const same = await findSameNewDraft(draftFrom(form));
    return same ? loadCustomerData(same.id) : null;
  }
  const draft = edited.isDraft ? undefined : await storedCustomers.findUnfinishedChanges(edited.id);
  return draft ? contentsFromDraft(draft, edited.known, edited) : null;
}

/**
 * Loads the form for a stored customer with its unfinished changes, or for a draft; null when there is none.
 * Throws when it isn't cached and the backend doesn't answer.
 */
export async function loadCustomerData(customerId: string): Promise<OpenedCustomer | null> {
  const id = (await storedCustomers.findUnfinishedChanges(customerId))?.id ?? customerId;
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
    // Files that can't be read at the moment are taken from the draft.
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
    hasOwnDate: false,
    createdBy: trimmedText(record.created_by || record.createdBy),
    changedAt: customer?._pendingSync ? Date.now() : timeOf(customer?.updatedAt || customer?.updated_at),
    calendarEventId: trimmedText(record.calendar_event_id),
  };
  return {
    isReached,
    areFilesKnown: !files.includes(null),
    ...(edited.isDraft
      ? contentsFromDraft(record, now, edited)
      : { form, suggested: defaultsForMissing(form), origin: {}, edited }),
  };
}

/** Loads the form for a lead that becomes a customer; null when the lead doesn't exist. */
export async function loadConvertSource(id: string): Promise<CustomerForm | null> {
  const { lead, isReached } = await readLead(id);
  if (!lead && !isReached) throw new NoAnswerError();
  return lead && { ...newCustomerForm(), ...formFromLead(lead) };
}
