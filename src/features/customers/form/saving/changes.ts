import { changedFields, type ListChange, listChange } from '@/records/base/changes';
import { FIELDS_TOGETHER } from '@/records/base/customerFields';
import type { CustomerFields, CustomerFile } from '@/records/base/types';

import { type CustomerForm, customerFrom, type FormChanges } from '../customerFormState';
import { entryKey } from '../FormFields';
import { type EditedCustomer, ownNote } from '../openForm';

/** The form and the stored customer behind it; `edited` is null for a new one. */
export interface FormChange {
  form: CustomerForm;
  /** The form without the user's changes. */
  baseline: CustomerForm;
  edited: EditedCustomer | null;
  /** Changes by the user, without the form's suggestions. */
  entered: FormChanges;
}

export const isNewNote = ({ form, baseline, edited }: Omit<FormChange, 'entered'>): boolean =>
  ownNote(form, edited) !== '' && ownNote(form, edited) !== ownNote(baseline, edited);

/** Returns the fields to save: all of a new customer, otherwise those that the user has changed. */
export function recordChanges({ form, baseline, edited }: FormChange): CustomerFields {
  const written = (given: CustomerForm) => customerFrom({ ...given, content: ownNote(given, edited) });
  const all = written(form);
  // A record that is itself the draft hasn't been saved yet, so all fields are needed.
  if (!edited || (edited.isDraft && !edited.draftOf)) return all;
  const changes = changedFields(all, written(baseline), FIELDS_TOGETHER);
  // Photos go one by one, since a colleague may have added others.
  delete changes.site_photos;
  return changes;
}

interface FileChanges {
  sitePhotos: ListChange<string>;
  bills: ListChange<CustomerFile>;
  contracts: ListChange<CustomerFile>;
}

/** Returns the files that were added and removed. */
export const fileChanges = ({ form, edited }: FormChange): FileChanges => ({
  sitePhotos: listChange(form.sitePhotos, edited?.stored.sitePhotos ?? [], entryKey),
  bills: listChange(form.bills, edited?.stored.bills ?? [], entryKey),
  contracts: listChange(form.contracts, edited?.stored.contracts ?? [], entryKey),
});
