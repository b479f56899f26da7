import type { CustomerFile } from '@/records/base/types';
import { saveDraftCustomer } from '@/records/customers';
import { keptAddresses } from '@/records/files/keptFiles';

import { type CustomerForm, draftFrom } from '../customerFormState';
import {
  type DraftRest,
  type EditedCustomer,
  type FormOrigin,
  isNewNote,
  isShownHistory,
  without,
  withOwnNote,
} from '../openForm';

async function kept(files: readonly CustomerFile[]): Promise<CustomerFile[]> {
  const addresses = await keptAddresses(files.map(({ file_uri }) => file_uri));
  return files.map((file, index) => ({ ...file, file_uri: addresses[index]! }));
}

/** Keeps an unfinished form on the phone. Fails when it could not be stored. */
export async function saveCustomerFormDraft(
  form: CustomerForm,
  edited: EditedCustomer | null,
  origin: FormOrigin = {},
): Promise<void> {
  const sitePhotos = await keptAddresses(form.sitePhotos);
  const { remark, ...draft } = draftFrom({ ...withOwnNote(form, edited), sitePhotos });
  const draft_rest: DraftRest = {
    ...origin,
    visitDate: form.visitDate,
    bills: await kept(without(form.bills, edited?.bills ?? [])),
    contracts: await kept(without(form.contracts, edited?.contracts ?? [])),
    hasNewNote: edited !== null && isNewNote(form, edited),
  };
  await saveDraftCustomer({
    ...draft,
    ...(!isShownHistory(form, edited) && { remark }),
    draft_rest,
    id: edited?.id,
  });
}
