import { changedFields, type ListChange, listChange } from '@/records/base/changes';
import { FIELDS_TOGETHER } from '@/records/base/customerFields';
import type { CustomerFields, CustomerFile } from '@/records/base/types';

import { type CustomerForm, customerFrom, type FormChanges } from '../customerFormState';
import { entryKey } from '../FormFields';
import { type EditedCustomer, ownNote } from '../openForm';

/** The form, and the customer behind it as it is stored; null for a new one. */
export interface FormChange {
  form: CustomerForm;
  /** What would stand in the form without the user. */
  untouched: CustomerForm;
  edited: EditedCustomer | null;
  /** By the user: what the form has suggested is not among it. */
  entered: FormChanges;
}

export const isNewNote = ({ form, untouched, edited }: Omit<FormChange, 'entered'>): boolean =>
  ownNote(form, edited) !== '' && ownNote(form, edited) !== ownNote(untouched, edited);

/** What the customer's record takes from the form: all of a new one, else what the user has changed. */
export function recordChanges({ form, untouched, edited }: FormChange): CustomerFields {
  const written = (given: CustomerForm) => customerFrom({ ...given, content: ownNote(given, edited) });
  const all = written(form);
  // Where the record itself is the draft, all of it is still to be written.
  if (!edited || (edited.isDraft && !edited.draftOf)) return all;
  const changes = changedFields(all, written(untouched), FIELDS_TOGETHER);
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
  sitePhotos: listChange(form.sitePhotos, edited?.stored.sitePhotos ?? [], entryKey),
  bills: listChange(form.bills, edited?.stored.bills ?? [], entryKey),
  contracts: listChange(form.contracts, edited?.stored.contracts ?? [], entryKey),
});
