import { spotOf } from '@/features/maps';
import { changedFields } from '@/records/base/changes';
import type { CustomerFile } from '@/records/base/types';
import { type DraftRest, saveDraftCustomer } from '@/records/customers';
import { keptAddresses } from '@/records/files/keptFiles';

import { type CustomerForm, draftFrom } from '../customerFormState';
import { type FormOrigin, ownNote } from '../openForm';
import { fileChanges, type FormChange, isNewNote, recordChanges } from './changes';

async function kept(files: readonly CustomerFile[]): Promise<CustomerFile[]> {
  const addresses = await keptAddresses(files.map(({ file_uri }) => file_uri));
  return files.map((file, index) => ({ ...file, file_uri: addresses[index]! }));
}

/** The address of the position would lie in the draft unencrypted, and has done its work: this one is its completion. */
function placeIn(form: CustomerForm): DraftRest['place'] {
  const { latitude, longitude, reach, formerAddress } = form;
  return spotOf(form) ? { latitude, longitude, reach, formerAddress: formerAddress && '' } : undefined;
}

interface DraftOrder extends FormChange {
  /** The day of the visit was chosen, or came with the draft. */
  isDated: boolean;
  withoutSuggestions: CustomerForm;
}

/** Keeps an unfinished form on the phone. Fails when it could not be stored. */
export async function saveCustomerFormDraft(order: DraftOrder, origin: FormOrigin): Promise<void> {
  const photos = { sitePhotos: await keptAddresses(order.form.sitePhotos) };
  const change = { ...order, form: { ...order.form, ...photos } };
  const withoutSuggestions = { ...order.withoutSuggestions, ...photos };
  const { form, edited, hasPlanned, isDated } = change;
  const { sitePhotos, bills, contracts } = fileChanges(change);
  const hasOwnDay = isDated || isNewNote(change) || sitePhotos.added.length > 0;
  const draft_rest: DraftRest = {
    ...origin,
    visitDate: hasOwnDay ? form.visitDate : undefined,
    ...(edited?.changed && !edited.isNew
      ? { changed: Object.keys(recordChanges({ ...change, form: withoutSuggestions })), sitePhotos }
      : { place: placeIn(form) }),
    status: edited?.status,
    withoutSuggestions: changedFields(draftFrom(withoutSuggestions), draftFrom(form)),
    bills: await kept(bills.added),
    contracts: await kept(contracts.added),
    removed: [...bills.removed, ...contracts.removed].map(({ id }) => id),
    hasNewNote: edited !== null && isNewNote(change),
    hasPlanned,
  };
  const content = ownNote(form, edited);
  await saveDraftCustomer({ ...draftFrom({ ...form, content }), draft_rest, id: edited?.id });
}
