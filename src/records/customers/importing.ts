import { reasonOf } from '@/core/lib/errors';
import { grouped } from '@/core/lib/groups';
import { isRecord } from '@/core/lib/json';
import { presentAccount } from '@/core/session/account';
import { getNetUser } from '@/core/session/netToken';
import { mayReviewRequests } from '@/core/session/roles';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import type { Fields } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { isPendingId } from '@/records/queue';

import { knownAmong, linesToldFirst, type ListKind } from './lists/knownCustomers';
import { nameOf } from './lists/likeness';
import { differingLines, lineText, newcomerMaker, withoutRepeated } from './lists/listAdditions';
import { addListedLines, readListedLines } from './lists/listedLines';
import { importNetCustomers, type ImportOptions, type ImportOwner } from './onBackend/networkCustomers';
import { placeOrders } from './onBackend/saving';
import { readAllCustomers } from './reading';

/** Another backend may have given the id to somebody else. */
const originOf = ({ id, createdAt }: Fields) => `${id} ${createdAt}`;

/** Among whom the backend looks. */
const isOwnedBy =
  (owner: ImportOwner, userId: unknown) =>
  ({ id, ownerUserId, teamId, groupId }: Customer): boolean => {
    if (owner.type === 'team') return !ownerUserId && !groupId && String(teamId) === owner.teamId;
    if (owner.type === 'group') return !ownerUserId && String(groupId) === owner.groupId;
    if (owner.type === 'user') return String(ownerUserId) === owner.userId;
    return String(ownerUserId) === String(userId) || isPendingId(id);
  };

/** Of whom a line may tell. Who chooses a colleague, team or group may mean to give them customers that others have. */
const isSought =
  (owner: ImportOwner) =>
  ({ ownerUserId, teamId, groupId }: Customer): boolean => {
    if (owner.type === 'user') return String(ownerUserId) === owner.userId;
    if (owner.type === 'team') return String(teamId) === owner.teamId;
    return owner.type === 'self' || String(groupId) === owner.groupId;
  };

/**
 * After a list has come in, for the next time that it comes. `isTheirs` tells among whom its lines were looked for. Never
 * fails: the customers are stored.
 */
export async function rememberLines(
  rows: readonly Fields[],
  kind: ListKind,
  isTheirs: (customer: Customer) => boolean = () => true,
): Promise<void> {
  try {
    const account = await presentAccount();
    const customers = (await readAllCustomers()).filter(isTheirs);
    // On a slow line that takes long, and a colleague may use the phone by now.
    if ((await presentAccount()) !== account) return;
    await addListedLines((known) => linesToldFirst(rows, customers, kind, known));
  } catch (error) {
    console.warn('[customers] 名单未能记录:', error);
  }
}

/** Answers why the backend has refused some of them. */
async function makeOneByOne(
  rows: readonly Fields[],
  ownerUserId: Customer['ownerUserId'],
): Promise<string[]> {
  const made = await placeOrders(
    rows.map((row) => ({
      id: null,
      fields: { ...withoutSealed(row), shop_sign_name: nameOf(row), ownerUserId },
    })),
  );
  return made.flatMap(({ refusal }, at) => (refusal ? [`${lineText(rows[at]!)}：${reasonOf(refusal)}`] : []));
}

/**
 * Brings a list or a backup to the backend. Its import knows customers by their names alone, and only among those of the
 * new owner, so not every row can be left to it.
 */
export async function importToBackend(
  customers: readonly unknown[],
  owner: ImportOwner,
  kind: ListKind | 'backup',
  mode: ImportOptions['mode'] = 'skip',
): Promise<
  Awaited<ReturnType<typeof importNetCustomers>> & { differing: string[]; added: ReadonlySet<unknown> }
> {
  const lines = customers.filter(isRecord).map((row) => ({ row }));
  const rows = withoutRepeated(lines).map(({ row }) => row);
  // Who was deleted a moment ago on another phone must not pass for known.
  clearNetCustomersCache();
  const [present, user] = [await readAllCustomers(), await getNetUser()];
  const own = present.filter(isOwnedBy(owner, user?.id));
  const isBackup = kind === 'backup';
  const isManager = mayReviewRequests(user?.role);
  // Two colleagues may be given the same list. An export tells of customers who are there already, whoever has them; with few
  // columns left it looks like any list, and would give managers all customers of their people once more.
  const isOfAll = kind === 'export' || (kind === 'list' && owner.type === 'self' && isManager);
  const isTheirs = isOfAll ? isSought(owner) : isOwnedBy(owner, user?.id);
  const fileKind = isBackup ? 'list' : kind;
  const listed = isBackup ? [] : await readListedLines();
  const { known } = knownAmong(rows, present.filter(isTheirs), fileKind, listed);
  const byOrigin = new Map(present.map((customer) => [originOf(customer), customer]));
  const [ownByName, rowsByName] = [grouped(own, nameOf), grouped(rows, nameOf)];
  const onlyOneCalled = (name: string) => {
    const [namesake, ...others] = ownByName.get(name) ?? [];
    return others.length === 0 ? namesake : undefined;
  };
  const customerOf = (row: Fields): Customer | undefined => {
    const told = known.get(row)?.customer;
    if (!isBackup) return told;
    // Out of a backup of the offline edition they have other ids here, and all but the name may have changed since.
    const isOnlyRow = rowsByName.get(nameOf(row))!.length === 1;
    return byOrigin.get(originOf(row)) ?? told ?? (isOnlyRow ? onlyOneCalled(nameOf(row)) : undefined);
  };
  // A team or group can't be given a single customer, and a colleague only by who manages them.
  const takesSingles = owner.type === 'self' || (owner.type === 'user' && isManager);

  const wayOf = (row: Fields): 'import' | 'make' | 'refuse' | 'leave' => {
    const there = customerOf(row);
    const name = nameOf(row);
    // All of the owner's are deleted first, but nobody else's.
    if (mode === 'overwrite') return there && !own.includes(there) ? 'leave' : 'import';
    // A colleague's customer, or one renamed since the backup, would be made anew.
    if (there) return mode !== 'skip' && there === onlyOneCalled(name) ? 'import' : 'leave';
    // The backend refuses it, too, but by its place among those that it was sent, not in the file.
    if (!name) return isBackup ? 'import' : 'refuse';
    // Of several branches of one name the import takes the first alone, and none where that name is there.
    const [branches, isNewName] = [rowsByName.get(name)!, !ownByName.has(name)];
    if (isNewName && branches.length === 1) return 'import';
    if (takesSingles) return 'make';
    return isNewName && row === branches.find((one) => !customerOf(one)) ? 'import' : 'refuse';
  };
  const ways = grouped(rows, wayOf);
  // In a backup the position is the customer's own.
  const newcomer = isBackup ? (row: Fields) => row : newcomerMaker(present);
  const [together, apart] = [ways.get('import') ?? [], ways.get('make') ?? []];
  const batch = together.map(newcomer);
  const single = apart.map(newcomer);

  try {
    const answer =
      batch.length > 0
        ? await importNetCustomers(batch, owner, { mode }).finally(clearNetCustomersCache)
        : { imported: 0, updated: 0, failed: [] };
    const refused = await makeOneByOne(single, owner.type === 'user' ? owner.userId : user?.id);
    const left = (ways.get('refuse') ?? []).map(
      (row) => `${lineText(row)}：${nameOf(row) ? '同名客户只能导入一个' : '缺少门头名称'}`,
    );

    const { updated = 0 } = answer;
    const imported = answer.imported + single.length - refused.length;
    const failed = [...answer.failed, ...refused, ...left];
    const skipped = lines.length - imported - updated - failed.length;
    const differing = differingLines(known.values());
    return { imported, updated, skipped, failed, differing, added: new Set([...together, ...apart]) };
  } finally {
    // Also when the answer is lost: the customers may be there. Nobody waits for it, since on a slow line they take long to come.
    if (!isBackup) void rememberLines(rows, fileKind, isTheirs);
  }
}
