import { makeId } from '@/core/lib/ids';
import { jsonList } from '@/core/storage/jsonEntry';
import { timeOf } from '@/records/base/times';

/**
 * A list of bills that only backups contain; those that users attach to customers are customer files. Backups
 * read and replace the whole list. The rest is offered to features; none calls it.
 */
export interface LocalBill {
  id: string;
  customerId?: string | number;
  type?: string;
  createdAt?: string;
  updatedAt?: string;
  [field: string]: unknown;
}

const KEY = 'local_bills';
const strict = jsonList<LocalBill>(KEY);
/** For single changes, text that isn't a list counts as an empty one. */
const stored = jsonList<LocalBill>(KEY, { unreadableIsEmpty: true });

const answering =
  <Answer>(text: string, answer: Answer) =>
  (error: unknown): Answer => {
    console.error(text, error);
    return answer;
  };

const passingOn = (text: string) => (error: unknown) => {
  console.error(text, error);
  throw error;
};

const ofCustomer = (bills: LocalBill[], customerId: unknown) =>
  bills.filter((bill) => bill.customerId === customerId);

/** Reads all bills, for backups and merges. Fails if they can't be read. */
export const readLocalBills = strict.readStrict;

/** Returns the bills in the order in which they were added; none when they can't be read. */
export const getLocalBills = (): Promise<LocalBill[]> =>
  readLocalBills().catch(answering('获取本地账单失败:', []));

/** Returns the latest bill first. */
export const getCustomerLocalBills = (customerId: string | number, type?: string): Promise<LocalBill[]> =>
  readLocalBills()
    .then((bills) =>
      ofCustomer(bills, customerId)
        .filter((bill) => !type || bill.type === type)
        .sort((one, other) => timeOf(other.createdAt) - timeOf(one.createdAt) || 0),
    )
    .catch(answering('获取客户本地账单失败:', []));

export const exportLocalBills = (customerId?: string | number): Promise<LocalBill[]> =>
  readLocalBills()
    .then((bills) => (customerId === undefined ? bills : ofCustomer(bills, customerId)))
    .catch(answering('导出本地账单失败:', []));

export async function addLocalBill(fields: Partial<LocalBill>): Promise<LocalBill> {
  const time = new Date().toISOString();
  const bill = { ...fields, id: makeId('bill', 9), createdAt: time, updatedAt: time };
  await stored.change((bills) => [...bills, bill]).catch(passingOn('添加本地账单失败:'));
  return bill;
}

/** Returns null when no bill has the id. */
export async function updateLocalBill(id: string, changes: Partial<LocalBill>): Promise<LocalBill | null> {
  let place = -1;
  const after = await stored
    .change((bills) => {
      place = bills.findIndex((bill) => bill.id === id);
      if (place < 0) return bills;
      return bills.with(place, { ...bills[place]!, ...changes, updatedAt: new Date().toISOString() });
    })
    .catch(passingOn('更新本地账单失败:'));
  return after[place] ?? null;
}

const removeBills = (isGoing: (bill: LocalBill) => boolean, failure: string): Promise<boolean> =>
  stored
    .change((bills) => bills.filter((bill) => !isGoing(bill)))
    .then(() => true, answering(failure, false));

export const deleteLocalBill = (id: string): Promise<boolean> =>
  removeBills((bill) => bill.id === id, '删除本地账单失败:');

export const deleteCustomerLocalBills = (customerId: string | number): Promise<boolean> =>
  removeBills((bill) => bill.customerId === customerId, '删除客户本地账单失败:');

/** Adds the bills with new ids and returns how many. A list that can't be read stays as it is. */
export async function importLocalBills(incoming: readonly LocalBill[]): Promise<number> {
  let added: LocalBill[] = [];
  return strict
    .change((bills) => {
      const known = new Set(bills.map(({ id }) => id));
      added = incoming.filter(({ id }) => !known.has(id));
      return [...bills, ...added];
    })
    .then(() => added.length, answering('导入本地账单失败:', 0));
}

export const saveLocalBills = (bills: readonly LocalBill[]): Promise<void> => stored.write([...bills]);

export const clearLocalBills = (): Promise<void> => stored.remove();
