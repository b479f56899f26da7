import { keyValue } from '@/platform/keyValue';

/**
 * Lets another screen have the user pick a customer from the customer list. That screen calls
 * `startCustomerPick` and opens `/customer`; a tap on a card there stores the choice and goes back.
 */
const PURPOSE_KEY = 'select_customer_for';
const ID_KEY = 'selected_customer_id';
const NAME_KEY = 'selected_customer_name';

export interface CustomerPickHandover {
  id: string;
  name: string;
}

/** False after a restart: the screen that started a stored pick no longer exists. */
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

/**
 * Ends the pick and returns the chosen customer, or null if there is none. Called when the waiting screen
 * regains focus.
 */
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
