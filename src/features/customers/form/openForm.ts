import { trimmedText } from '@/records/base/fields';
import type { Customer, CustomerFile } from '@/records/base/types';
import { getLocalCustomerById, getLocalVisits } from '@/records/customers';
import { getCustomerBills, getCustomerContracts } from '@/records/files/customerFiles';
import { getLocalOutcallCustomer } from '@/records/leads';

import { type CustomerForm, newCustomerForm } from './customerFormState';
import { formFromCustomer, formFromLead, isDraft, storedRemark, visitHistory } from './loadedForm';

/** The stored customer behind a form, as far as saving has to know it. */
export interface EditedCustomer {
  id: string;
  isDraft: boolean;
  /** The draft of a customer that was never saved: saving it makes one. */
  isNew: boolean;
  status: string;
  /** What was last noted; another text in the form is a new note. */
  remark: string;
  /** Former visits, shown in the form in place of a missing remark. */
  history: string;
  createdBy: string;
  /** Older records name their event of the phone's calendar themselves. */
  calendarEventId: string;
  sitePhotos: readonly string[];
  bills: readonly CustomerFile[];
  contracts: readonly CustomerFile[];
}

/** What a new customer is made from, told of the customer once that is saved. */
export interface FormOrigin {
  /** The telephone lead that becomes the customer. */
  leadId?: string;
  photoRecordId?: string;
}

/** What a draft keeps beside the customer's own fields, in `draft_rest`. */
export interface DraftRest extends FormOrigin {
  visitDate: string;
  /** Those that the customer does not have yet. */
  bills: readonly CustomerFile[];
  contracts: readonly CustomerFile[];
  /** The note tells of a visit that is still to be recorded. */
  hasNewNote: boolean;
}

export interface OpenedCustomer {
  form: CustomerForm;
  edited: EditedCustomer;
  origin: FormOrigin;
}

/** The visit history stands in the note only to be read, until the user changes it. */
export const isShownHistory = ({ content }: CustomerForm, edited: EditedCustomer | null): boolean =>
  content.trim() !== '' && content.trim() === edited?.history.trim();

/** What was typed before or after the history is the note; the history is not stored a second time with it. */
export function withOwnNote(form: CustomerForm, edited: EditedCustomer | null): CustomerForm {
  const history = edited?.history.trim();
  const own = history && form.content.replace(history, '').trim();
  return own ? { ...form, content: own } : form;
}

export const isNewNote = (form: CustomerForm, edited: EditedCustomer): boolean =>
  !['', edited.remark.trim()].includes(form.content.trim()) && !isShownHistory(form, edited);

/** Files of `one` that `other` lacks. */
export const without = (one: readonly CustomerFile[], other: readonly CustomerFile[]): CustomerFile[] =>
  one.filter((file) => !other.some(({ id }) => id === file.id));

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

/** Null when there is no such customer, or when it cannot be had now. */
export async function loadCustomerData(id: string): Promise<OpenedCustomer | null> {
  const customer = await readOr(getLocalCustomerById(id), null, '[CustomerEdit] getLocalCustomerById failed');
  if (!customer) return null;

  // Visits and files belong to the customer itself, not to the draft of its changes.
  const owner = customer.draft_of || customer.id;
  const isNew = isNewDraft(customer);
  const remark = storedRemark(customer);
  const [files, visits] = await Promise.all([
    readOr(
      Promise.all([getCustomerBills(owner), getCustomerContracts(owner)]),
      [[], []],
      '[CustomerEdit] load bills/contracts failed',
    ),
    isNew || remark ? [] : readOr(getLocalVisits(owner), [], '[CustomerEdit] load visits failed'),
  ]);
  const [bills, contracts] = files;
  const history = visitHistory(visits);
  const rest = (customer.draft_rest ?? {}) as Partial<DraftRest>;
  const form = { ...newCustomerForm(rest.visitDate), ...formFromCustomer(customer) };
  return {
    form: {
      ...form,
      content: remark || history,
      bills: [...bills, ...(rest.bills ?? [])],
      contracts: [...contracts, ...(rest.contracts ?? [])],
    },
    origin: { leadId: rest.leadId, photoRecordId: rest.photoRecordId },
    edited: {
      id,
      isDraft: isDraft(customer),
      isNew,
      status: form.status,
      remark: rest.hasNewNote ? '' : remark,
      history,
      createdBy: trimmedText(customer.created_by || customer.createdBy),
      calendarEventId: trimmedText(customer.calendar_event_id),
      sitePhotos: form.sitePhotos,
      bills,
      contracts,
    },
  };
}

/** Null when there is no such lead. */
export async function loadConvertSource(id: string): Promise<CustomerForm | null> {
  const lead = await getLocalOutcallCustomer(id);
  return lead && { ...newCustomerForm(), ...formFromLead(lead) };
}
