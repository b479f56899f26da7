import { NoAnswerError } from '@/core/backend/apiClient';
import { changedFields, withListChange } from '@/records/base/changes';
import { storedRemark } from '@/records/base/customerFields';
import { trimmedText } from '@/records/base/fields';
import type { Customer, CustomerFile } from '@/records/base/types';
import { draftOver, type DraftRest, draftRest, getLocalVisits, storedCustomers } from '@/records/customers';
import { readShownFiles } from '@/records/files/customerFiles';
import { readLead } from '@/records/leads';

import { type CustomerForm, draftFrom, type FormChanges, newCustomerForm } from './customerFormState';
import { entryKey } from './FormFields';
import { missingIn } from './formRules';
import { formFromCustomer, formFromLead, isDraft, visitHistory } from './loadedForm';

/** The stored customer behind a form, as far as saving has to know it. */
export interface EditedCustomer {
  id: string;
  isDraft: boolean;
  /** The draft of a customer that was never saved: saving it makes one. */
  isNew: boolean;
  /** The backend has not taken it: it is sent again by a save, also of an unchanged form. */
  isRefused: boolean;
  /** The customer whose draft it is. */
  draftOf: string | null;
  /** That of the customer itself, to which its contract belongs; none for a new one. */
  status?: string;
  /** Fields that a draft has still to change; null for all of them. */
  changed: readonly string[] | null;
  /** Former visits, shown in the form in place of a missing remark. */
  history: string;
  /** The note has waited in a draft: a visit is still to be recorded with it. */
  hasNewNote: boolean;
  /** The user has picked the next follow-up in the draft. */
  hasPlanned: boolean;
  /** The draft has a day of its own. */
  isDated: boolean;
  createdBy: string;
  /** Older records name their event of the phone's calendar themselves. */
  calendarEventId: string;
  /** Those that the customer has; a draft may have added others. */
  sitePhotos: readonly string[];
  bills: readonly CustomerFile[];
  contracts: readonly CustomerFile[];
}

/** The lead or photo that a new customer is made from: after the save it names the customer. */
export type FormOrigin = Pick<DraftRest, 'leadId' | 'photoRecordId'>;

export interface OpenedCustomer {
  /** False while the backend has not answered: then it is the customer as it was read before. */
  isReached: boolean;
  /** False while nobody can tell whether it has bills or contracts besides those in the form. */
  areFilesKnown: boolean;
  form: CustomerForm;
  /** What it fills in by itself beside that. */
  suggested: FormChanges;
  edited: EditedCustomer;
  origin: FormOrigin;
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

/** As stored; a draft of changes over its customer, whose contract a colleague may have renewed since. */
async function readEdited(id: string): ReturnType<typeof storedCustomers.readCustomer> {
  const read = await storedCustomers.readCustomer(id);
  const draft = read.customer;
  if (!draft?.draft_of || !draftRest(draft).changed) return read;
  askForRest(draft.draft_of);
  const { customer, isReached } = await storedCustomers.readCustomer(draft.draft_of);
  if (!customer) return { customer: draft, isReached };
  const form = { ...newCustomerForm(), ...formFromCustomer(customer) };
  const [bare, present] = [draftFrom(form), draftFrom({ ...form, ...missingIn(form) })];
  const rest: DraftRest = {
    changed: [],
    status: form.status,
    withoutSuggestions: changedFields(bare, present),
    bills: [],
    contracts: [],
    hasNewNote: false,
  };
  return { customer: draftOver({ ...present, draft_rest: rest }, draft), isReached };
}

/** Null when there is no such customer; fails when only the backend could tell, and does not. */
export async function loadCustomerData(id: string): Promise<OpenedCustomer | null> {
  askForRest(id);
  const { customer, isReached } = await readEdited(id);
  if (!customer && !isReached) throw new NoAnswerError();
  if (!customer) return null;

  // Visits and files belong to the customer itself, not to the draft of its changes.
  const owner = customer.draft_of || customer.id;
  const isNew = isNewDraft(customer);
  const remark = storedRemark(customer);
  const [files, visits] = await Promise.all([
    readOr(readFiles(owner), [null, null], '[CustomerEdit] load bills/contracts failed'),
    isNew || remark
      ? []
      : readOr(getLocalVisits(owner, { withImages: false }), [], '[CustomerEdit] load visits failed'),
  ]);
  const [bills, contracts] = [files[0] ?? [], files[1] ?? []];
  const history = visitHistory(visits);
  const rest = draftRest(customer);
  const formOf = (record: Customer) => ({
    ...newCustomerForm(rest.visitDate),
    ...formFromCustomer(record),
    ...rest.place,
  });
  const form = formOf({ ...customer, ...rest.withoutSuggestions });
  const { sitePhotos = { added: [], removed: [] } } = rest;
  const inDraft = (files: readonly CustomerFile[], added: readonly CustomerFile[] = []) => [
    ...files.filter((file) => !rest.removed?.includes(file.id)),
    ...added,
  ];
  return {
    isReached,
    areFilesKnown: !files.includes(null),
    form: {
      ...form,
      content: remark || history,
      bills: inDraft(bills, rest.bills),
      contracts: inDraft(contracts, rest.contracts),
    },
    suggested: isDraft(customer) ? changedFields(formOf(customer), form) : missingIn(form),
    origin: { leadId: rest.leadId, photoRecordId: rest.photoRecordId },
    edited: {
      id,
      isDraft: isDraft(customer),
      isNew,
      status: isDraft(customer) ? rest.status : form.status,
      isRefused: customer._refused !== undefined,
      draftOf: customer.draft_of || null,
      // Where the customer itself was once made a draft, all of it is still to be written.
      changed: isDraft(customer) ? (customer.draft_of && rest.changed) || null : [],
      history,
      hasNewNote: rest.hasNewNote === true,
      hasPlanned: rest.hasPlanned === true,
      isDated: rest.visitDate !== undefined,
      createdBy: trimmedText(customer.created_by || customer.createdBy),
      calendarEventId: trimmedText(customer.calendar_event_id),
      sitePhotos: withListChange(
        form.sitePhotos,
        { added: sitePhotos.removed, removed: sitePhotos.added },
        entryKey,
      ),
      bills,
      contracts,
    },
  };
}

/** The same for a lead that becomes a customer. */
export async function loadConvertSource(id: string): Promise<CustomerForm | null> {
  const { lead, isReached } = await readLead(id);
  if (!lead && !isReached) throw new NoAnswerError();
  return lead && { ...newCustomerForm(), ...formFromLead(lead) };
}
