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

/** What a file holds for its new owner, beside what the backend has. */
async function compare(given: readonly unknown[], owner: ImportOwner) {
  const lines = given.filter(isRecord).map((row) => ({ row }));
  const rows = withoutRepeated(lines).map(({ row }) => row);
  // Who was deleted a moment ago on another phone must not pass for known.
  clearNetCustomersCache();
  const [present, user] = [await readAllCustomers(), await getNetUser()];
  const isOwn = isOwnedBy(owner, user?.id);
  return {
    count: lines.length,
    rows,
    rowsByName: grouped(rows, nameOf),
    present,
    isOwn,
    ownByName: grouped(present.filter(isOwn), nameOf),
    owner,
    ownerUserId: owner.type === 'user' ? owner.userId : user?.id,
    isManager: mayReviewRequests(user?.role),
  };
}
type Compared = Awaited<ReturnType<typeof compare>>;

type Mode = ImportOptions['mode'];
/** A row goes with all others, is made alone, or stays here. */
type Way = 'import' | 'make' | 'refuse' | 'leave';

/**
 * The way of somebody new. The backend's import knows customers by their names alone, and only among those of the new owner,
 * so not every row can be left to it.
 */
function wayOfNew(compared: Compared, row: Fields, isNew: (row: Fields) => boolean): Way {
  const { owner, isManager, rowsByName, ownByName } = compared;
  const name = nameOf(row);
  // Of several branches of one name the import takes the first alone, and none where that name is there.
  const [branches, isNewName] = [rowsByName.get(name)!, !ownByName.has(name)];
  if (isNewName && branches.length === 1) return 'import';
  // A team or group can't be given a single customer, and a colleague only by who manages them.
  if (owner.type === 'self' || (owner.type === 'user' && isManager)) return 'make';
  return isNewName && row === branches.find(isNew) ? 'import' : 'refuse';
}

async function send(
  { rows, count, owner, ownerUserId }: Compared,
  wayOf: (row: Fields) => Way,
  mode: Mode,
  sentAs = (row: Fields) => row,
) {
  const ways = grouped(rows, wayOf);
  const [together, apart] = [ways.get('import') ?? [], ways.get('make') ?? []];
  const answer =
    together.length > 0
      ? await importNetCustomers(together.map(sentAs), owner, { mode }).finally(clearNetCustomersCache)
      : { imported: 0, updated: 0, failed: [] };
  const refused = await makeOneByOne(apart.map(sentAs), ownerUserId);
  const left = (ways.get('refuse') ?? []).map(
    (row) => `${lineText(row)}：${nameOf(row) ? '同名客户只能导入一个' : '缺少门头名称'}`,
  );

  const { updated = 0 } = answer;
  const imported = answer.imported + apart.length - refused.length;
  const failed = [...answer.failed, ...refused, ...left];
  const skipped = count - imported - updated - failed.length;
  return { imported, updated, skipped, failed, added: new Set<unknown>([...together, ...apart]) };
}

/** Brings the new customers of a list to the backend. */
export async function importList(given: readonly unknown[], owner: ImportOwner, kind: ListKind) {
  const compared = await compare(given, owner);
  const { rows, present, isOwn, isManager } = compared;
  // Two colleagues may be given the same list. An export tells of customers who are there already, whoever has them; with few
  // columns left it looks like any list, and would give managers all customers of their people once more.
  const isOfAll = kind === 'export' || (owner.type === 'self' && isManager);
  const isTheirs = isOfAll ? isSought(owner) : isOwn;
  const { known } = knownAmong(rows, present.filter(isTheirs), kind, await readListedLines());
  const isNew = (row: Fields) => !known.has(row);
  const wayOf = (row: Fields): Way => {
    if (!isNew(row)) return 'leave';
    // The backend refuses it, too, but by its place among those that it was sent, not in the file.
    return nameOf(row) ? wayOfNew(compared, row, isNew) : 'refuse';
  };
  try {
    const sent = await send(compared, wayOf, 'skip', newcomerMaker(present));
    return { ...sent, differing: differingLines(known.values()) };
  } finally {
    // Also when the answer is lost: the customers may be there. Nobody waits for it, since on a slow line they take long to come.
    void rememberLines(rows, kind, isTheirs);
  }
}

/** Brings the customers of a backup there, which may also change those that are there already. */
export async function importBackup(given: readonly unknown[], owner: ImportOwner, mode: Mode) {
  const compared = await compare(given, owner);
  const { rows, rowsByName, present, isOwn, ownByName } = compared;
  const { known } = knownAmong(rows, present.filter(isOwn), 'list');
  const byOrigin = new Map(present.map((customer) => [originOf(customer), customer]));
  const onlyOneCalled = (name: string) => {
    const [namesake, ...others] = ownByName.get(name) ?? [];
    return others.length === 0 ? namesake : undefined;
  };
  const customerOf = (row: Fields): Customer | undefined => {
    // Out of a backup of the offline edition they have other ids here, and all but the name may have changed since.
    const isOnlyRow = rowsByName.get(nameOf(row))!.length === 1;
    const namesake = isOnlyRow ? onlyOneCalled(nameOf(row)) : undefined;
    return byOrigin.get(originOf(row)) ?? known.get(row)?.customer ?? namesake;
  };
  const wayOf = (row: Fields): Way => {
    const there = customerOf(row);
    // All of the owner's are deleted first, but nobody else's.
    if (mode === 'overwrite') return there && !isOwn(there) ? 'leave' : 'import';
    // A colleague's customer, or one renamed since the backup, would be made anew.
    if (there) return mode !== 'skip' && there === onlyOneCalled(nameOf(row)) ? 'import' : 'leave';
    return nameOf(row) ? wayOfNew(compared, row, (one) => !customerOf(one)) : 'import';
  };
  return send(compared, wayOf, mode);
}
