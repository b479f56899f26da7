import { changedFields, type ListChange, listChange } from '@/records/base/changes';
import { FIELDS_TOGETHER } from '@/records/base/customerFields';
import type { CustomerFields, CustomerFile } from '@/records/base/types';

import { type CustomerForm, customerFrom } from '../customerFormState';
import { entryKey } from '../FormFields';
import { type EditedCustomer, ownNote } from '../openForm';

/** The form, the same as it was filled in last, and the customer behind it; null for a new one. */
export interface FormChange {
  form: CustomerForm;
  untouched: CustomerForm;
  edited: EditedCustomer | null;
  /** The user has picked the next follow-up: it was not only suggested with a status. */
  hasPlanned: boolean;
}

export const isNewNote = ({ form, untouched, edited }: FormChange): boolean =>
  ownNote(form, edited) !== '' &&
  (edited?.hasNewNote === true || ownNote(form, edited) !== ownNote(untouched, edited));

/** What the customer's record takes from the form: all of a new one, else what the user has changed. */
export function recordChanges({ form, untouched, edited }: FormChange): CustomerFields {
  const written = (given: CustomerForm) => customerFrom({ ...given, content: ownNote(given, edited) });
  const all = written(form);
  if (!edited || edited.isNew || !edited.changed) return all;
  const inDraft = edited.changed.map((name) => [name, all[name]]);
  const changes = {
    ...Object.fromEntries(inDraft),
    ...changedFields(all, written(untouched), FIELDS_TOGETHER),
  };
  // Photos go one by one, since a colleague may have added others.
  delete changes.site_photos;
  return changes;
}

interface FileChanges {
  sitePhotos: ListChange<string>;
  bills: ListChange<CustomerFile>;
  contracts: ListChange<CustomerFile>;
}

/** What was added to the customer's files and taken out of them. */
export const fileChanges = ({ form, edited }: FormChange): FileChanges => ({
  sitePhotos: listChange(form.sitePhotos, edited?.sitePhotos ?? [], entryKey),
  bills: listChange(form.bills, edited?.bills ?? [], entryKey),
  contracts: listChange(form.contracts, edited?.contracts ?? [], entryKey),
});
