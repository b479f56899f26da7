import { spotOf } from '@/features/maps';
import { changedFields } from '@/records/base/changes';
import type { CustomerFile } from '@/records/base/types';
import { saveDraftCustomer } from '@/records/customers';
import { keptAddresses } from '@/records/files/keptFiles';

import { type CustomerForm, draftFrom, type FormChanges } from '../customerFormState';
import { type DraftForm, type FormOrigin, ownNote } from '../openForm';
import type { FormChange } from './changes';

async function kept(files: readonly CustomerFile[]): Promise<CustomerFile[]> {
  const addresses = await keptAddresses(files.map(({ file_uri }) => file_uri));
  return files.map((file, index) => ({ ...file, file_uri: addresses[index]! }));
}

interface DraftInput extends FormChange {
  suggested: FormChanges;
  /** The draft has its own visit date. */
  hasOwnDate: boolean;
  origin: FormOrigin;
}

/** Saves an unfinished form on the phone, or throws. */
export async function saveCustomerFormDraft(input: DraftInput): Promise<void> {
  const { edited, suggested, hasOwnDate, origin } = input;
  const noted = (form: CustomerForm) => ({ ...form, content: ownNote(form, edited) });
  // Drops a position that no longer applies to the address.
  const place = spotOf(input.form) ? {} : { latitude: null, longitude: null, reach: null };
  const form = { ...noted(input.form), ...place };
  const { latitude, longitude, reach, formerAddress, syncsCalendar, visitDate } = form;
  const draft: DraftForm = {
    origin,
    baseline: changedFields(noted(input.baseline), form),
    suggested: Object.keys(suggested) as (keyof CustomerForm)[],
    more: { latitude, longitude, reach, formerAddress, syncsCalendar, ...(hasOwnDate && { visitDate }) },
  };
  const sitePhotos = await keptAddresses(form.sitePhotos);
  await saveDraftCustomer({
    ...draftFrom({ ...form, sitePhotos }),
    draft_form: JSON.stringify(draft),
    draft_bills: await kept(form.bills),
    draft_contracts: await kept(form.contracts),
    id: edited?.id,
  });
}
