import { keyValue } from '@/platform/keyValue';

/**
 * A customer chosen in the customer list for a screen that waits beneath it. That screen starts the pick and opens
 * `/customer` above itself; a tap on a card there answers and leads back.
 */
const PURPOSE_KEY = 'select_customer_for';
const ID_KEY = 'selected_customer_id';
const NAME_KEY = 'selected_customer_name';

export interface CustomerPickHandover {
  id: string;
  name: string;
}

/** Screens don't outlive the app: a pick that was stored before this start has nobody waiting for it. */
let isWaiting = false;

export async function startCustomerPick(purpose: 'reminder'): Promise<void> {
  await keyValue.set(PURPOSE_KEY, purpose);
  isWaiting = true;
}

export async function isPickingCustomer(): Promise<boolean> {
  const isStored = (await keyValue.get(PURPOSE_KEY)) === 'reminder';
  if (isStored && !isWaiting) await endCustomerPick();
  return isStored && isWaiting;
}

export async function answerCustomerPick(id: string, name: string): Promise<void> {
  await keyValue.set(ID_KEY, id);
  await keyValue.set(NAME_KEY, name);
}

/** For the screen that waited, when it is seen again; null when no customer was chosen. */
export async function takePickedCustomer(): Promise<CustomerPickHandover | null> {
  const isAsked = (await keyValue.get(PURPOSE_KEY)) === 'reminder';
  const [id, name] = await Promise.all([keyValue.get(ID_KEY), keyValue.get(NAME_KEY)]);
  await endCustomerPick();
  return isAsked && id && name ? { id, name } : null;
}

async function endCustomerPick(): Promise<void> {
  isWaiting = false;
  await keyValue.removeMany([PURPOSE_KEY, ID_KEY, NAME_KEY]);
}
