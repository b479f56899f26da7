import { userPhone } from '@/core/session/signedIn';
import type { Customer } from '@/records/base/types';
import { signedInAccount } from '@/records/queue';

import { isOffline } from './origin';

/** A draft names its account in `draft_account`, and is there for nobody else; those of older versions are everybody's. */

/** The offline edition has no accounts, and counts as one. */
const OFFLINE = 'offline';

/** A form that outlives its session is still kept for who was signed in. */
export async function draftAccount(): Promise<string | undefined> {
  if (await isOffline()) return OFFLINE;
  return (await signedInAccount()) ?? ((await userPhone.readStrict()) || undefined);
}

/** The stored list, divided into what the present user may see and the drafts of others. */
export async function divideByAccount(list: Customer[]): Promise<{ own: Customer[]; others: Customer[] }> {
  if (!list.some((row) => row?.draft_account)) return { own: list, others: [] };
  const account = await draftAccount();
  const isOwn = (row: Customer) => !row?.draft_account || row.draft_account === account;
  return { own: list.filter(isOwn), others: list.filter((row) => !isOwn(row)) };
}

/** For wipes, which may reach the offline edition's records from either. */
export const isOfAccount = ({ draft_account }: Customer): boolean =>
  draft_account !== undefined && draft_account !== OFFLINE;

/** A new list with the drafts of others as they were, whatever it holds under their ids. */
export function withOthers(list: readonly Customer[], others: readonly Customer[]): readonly Customer[] {
  if (others.length === 0) return list;
  const taken = new Set(others.map(({ id }) => id));
  return [...list.filter(({ id }) => !taken.has(id)), ...others];
}
