import { reasonOf } from '@/core/lib/errors';
import { grouped } from '@/core/lib/groups';
import { isRecord } from '@/core/lib/json';
import { currentAccount } from '@/core/session/account';
import { getNetUser } from '@/core/session/netToken';
import { mayReviewRequests } from '@/core/session/roles';
import { clearNetCustomersCache } from '@/records/base/answers/networkListCache';
import type { Fields } from '@/records/base/fields';
import { withoutSealed } from '@/records/base/sealedText';
import type { Customer } from '@/records/base/types';
import { isPendingId } from '@/records/queue';

import { knownAmong, linesNotListedBefore, type ListKind } from './lists/knownCustomers';
import { nameOf } from './lists/likeness';
import { differingLines, leftoverRemover, lineText, withoutRepeated } from './lists/listAdditions';
import { addListedLines, readListedLines } from './lists/listedLines';
import { importNetCustomers, type ImportOptions, type ImportOwner } from './onBackend/networkCustomers';
import { submitCustomerSaves } from './onBackend/saving';
import { readAllCustomers } from './reading';

/**
 * Identifies a customer of a backup. The id alone isn't enough, since another backend may have given it to
 * somebody else.
 */
const originOf = ({ id, createdAt }: Fields) => `${id} ${createdAt}`;

/** Selects the customers that the backend compares an import with: those of the new owner. */
const isOwnedBy =
  (owner: ImportOwner, userId: unknown) =>
  ({ id, ownerUserId, teamId, groupId }: Customer): boolean => {
    if (owner.type === 'team') return !ownerUserId && !groupId && String(teamId) === owner.teamId;
    if (owner.type === 'group') return !ownerUserId && String(groupId) === owner.groupId;
    if (owner.type === 'user') return String(ownerUserId) === owner.userId;
    return String(ownerUserId) === String(userId) || isPendingId(id);
  };

/**
 * Remembers which customers the lines of an imported list refer to, for the next time the list is imported.
 * `isSought` selects the customers that the lines were compared with. Never fails, because the customers are
 * already stored.
 */
export async function rememberImportedLines(
  rows: readonly Fields[],
  kind: ListKind,
  isSought: (customer: Customer) => boolean = () => true,
): Promise<void> {
  try {
    const account = await currentAccount();
    const customers = (await readAllCustomers()).filter(isSought);
    // On a slow connection this takes long, and a colleague may have signed in on this phone since.
    if ((await currentAccount()) !== account) return;
    await addListedLines((known) => linesNotListedBefore(rows, customers, kind, known));
  } catch (error) {
    console.warn('[customers] 名单未能记录:', error);
  }
}

/** Creates customers one by one. Returns a message for each one that the backend refused. */
async function createOneByOne(
  rows: readonly Fields[],
  ownerUserId: Customer['ownerUserId'],
): Promise<string[]> {
  const results = await submitCustomerSaves(
    rows.map((row) => ({
      id: null,
      fields: { ...withoutSealed(row), shop_sign_name: nameOf(row), ownerUserId },
    })),
  );
  return results.flatMap(({ refusal }, at) =>
    refusal ? [`${lineText(rows[at]!)}：${reasonOf(refusal)}`] : [],
  );
}

/** Reads the rows of a file and the customers to compare them with. */
async function compare(given: readonly unknown[], owner: ImportOwner) {
  const lines = given.filter(isRecord).map((row) => ({ row }));
  const rows = withoutRepeated(lines).map(({ row }) => row);
  // A customer deleted on another phone a moment ago must not count as existing.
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

/** Selects the customers that the lines of a file may refer to. */
function soughtCustomers(
  { owner, isOwn, isManager }: Compared,
  kind: ListKind,
): (customer: Customer) => boolean {
  // An export refers to existing customers, whoever has them. With few columns left it looks like any list, so
  // a manager's lists are compared with all customers, too: otherwise they would duplicate those of the team.
  if (owner.type === 'self') return kind === 'export' || isManager ? () => true : isOwn;
  // Two colleagues may each import the same list, so only the new owner's customers count as known.
  if (kind === 'list') return isOwn;
  // The export may be meant to give a colleague, team or group customers that others have, so only theirs count.
  return ({ ownerUserId, teamId, groupId }) => {
    if (owner.type === 'user') return String(ownerUserId) === owner.userId;
    return owner.type === 'team' ? String(teamId) === owner.teamId : String(groupId) === owner.groupId;
  };
}

type Mode = ImportOptions['mode'];
/**
 * What happens to a row: it goes into the joint import, is created on its own, is reported as refused, or is
 * skipped.
 */
type Way = 'import' | 'create' | 'refuse' | 'skip';

/**
 * Decides how to create a new customer. The backend's import recognises customers only by name, and only among
 * those of the new owner, so it can't take every row.
 */
function wayOfNew(compared: Compared, row: Fields, isNew: (row: Fields) => boolean): Way {
  const { owner, isManager, rowsByName, ownByName } = compared;
  // If several branches share a name, the import takes only the first, and none if the owner already has a
  // customer of that name.
  const branches = rowsByName.get(nameOf(row))!;
  const isNewName = !ownByName.has(nameOf(row));
  if (isNewName && branches.length === 1) return 'import';
  // Only a manager can create a single customer for a colleague, and nobody can for a team or group.
  if (owner.type === 'self' || (owner.type === 'user' && isManager)) return 'create';
  return isNewName && row === branches.find(isNew) ? 'import' : 'refuse';
}

async function send(
  { rows, count, owner, ownerUserId }: Compared,
  wayOf: (row: Fields) => Way,
  mode: Mode,
  sentAs = (row: Fields) => row,
) {
  const ways = grouped(rows, wayOf);
  const [together, apart] = [ways.get('import') ?? [], ways.get('create') ?? []];
  const answer =
    together.length > 0
      ? await importNetCustomers(together.map(sentAs), owner, { mode }).finally(clearNetCustomersCache)
      : { imported: 0, updated: 0, failed: [] };
  const refused = await createOneByOne(apart.map(sentAs), ownerUserId);
  const left = (ways.get('refuse') ?? []).map(
    (row) => `${lineText(row)}：${nameOf(row) ? '同名客户只能导入一个' : '缺少门头名称'}`,
  );

  const { updated = 0 } = answer;
  const imported = answer.imported + apart.length - refused.length;
  const failed = [...answer.failed, ...refused, ...left];
  const skipped = count - imported - updated - failed.length;
  return { imported, updated, skipped, failed, added: new Set<unknown>([...together, ...apart]) };
}

/** Imports the new customers of a list into the backend. */
export async function importList(given: readonly unknown[], owner: ImportOwner, kind: ListKind) {
  const compared = await compare(given, owner);
  const { rows, present } = compared;
  const isSought = soughtCustomers(compared, kind);
  const { known } = knownAmong(rows, present.filter(isSought), kind, await readListedLines());
  const isNew = (row: Fields) => !known.has(row);
  const wayOf = (row: Fields): Way => {
    if (!isNew(row)) return 'skip';
    // The backend would refuse it too, but report its position among the rows that were sent, not in the file.
    return nameOf(row) ? wayOfNew(compared, row, isNew) : 'refuse';
  };
  try {
    const sent = await send(compared, wayOf, 'skip', leftoverRemover(present));
    return { ...sent, differing: differingLines(known.values()) };
  } finally {
    // Remembers the lines even when the answer was lost, since the customers may have been created. Isn't
    // awaited, because loading the customers takes long on a slow connection.
    void rememberImportedLines(rows, kind, isSought);
  }
}

/** Returns the new owner's customer with the name of a row, if there is exactly one. */
function onlyNamesake({ ownByName }: Compared, row: Fields): Customer | undefined {
  const [namesake, ...others] = ownByName.get(nameOf(row)) ?? [];
  return others.length === 0 ? namesake : undefined;
}

/** Returns a function that finds the existing customer of a row in a backup. */
function backupMatcher(compared: Compared): (row: Fields) => Customer | undefined {
  const { rows, rowsByName, present, isOwn } = compared;
  const byOrigin = new Map(present.map((customer) => [originOf(customer), customer]));
  const { known } = knownAmong(rows, present.filter(isOwn), 'list');
  return (row) => {
    // In a backup of the offline edition, customers have other ids, and everything but the name may have
    // changed since.
    const isOnlyRow = rowsByName.get(nameOf(row))!.length === 1;
    const namesake = isOnlyRow ? onlyNamesake(compared, row) : undefined;
    return byOrigin.get(originOf(row)) ?? known.get(row)?.customer ?? namesake;
  };
}

/** Imports the customers of a backup into the backend. Depending on `mode`, this also changes existing ones. */
export async function importBackup(given: readonly unknown[], owner: ImportOwner, mode: Mode) {
  const compared = await compare(given, owner);
  const customerOf = backupMatcher(compared);
  const wayOf = (row: Fields): Way => {
    const there = customerOf(row);
    // The backend first deletes all customers of the new owner, but nobody else's.
    if (mode === 'overwrite') return there && !compared.isOwn(there) ? 'skip' : 'import';
    // The import would duplicate a colleague's customer, or one that was renamed since the backup.
    if (there) return mode !== 'skip' && there === onlyNamesake(compared, row) ? 'import' : 'skip';
    return nameOf(row) ? wayOfNew(compared, row, (one) => !customerOf(one)) : 'import';
  };
  return send(compared, wayOf, mode);
}
