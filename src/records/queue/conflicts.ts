import { makeId } from '@/core/lib/ids';
import { withGroups } from '@/records/base/changes';
import { decryptWaiting } from '@/records/base/piiCrypto';
import { withoutSealed } from '@/records/base/sealedText';

import { withFields } from './decisions';
import { type ComparisonRules, kindOf } from './parts';
import { presentValues } from './presentValues';
import { presentId } from './recordIds';
import type { Body, Part, Save } from './saves';

/**
 * Keeps changes that have waited from overwriting a colleague's work. For example, a salesperson without signal
 * moves a follow-up to Friday, and a colleague agrees on Tuesday with the same customer. Sent an hour later,
 * Friday would silently undo Tuesday.
 *
 * So a change that has waited is first compared with its record. If a field has neither the value that this
 * phone knew nor the new one, somebody else has changed it. It then stays as it is, along with the fields that
 * belong to it, and the change waits for its user to decide.
 */

/** A change that is sent sooner isn't compared. */
const WAITED_MS = 60_000;

/**
 * Tells whether a change has to be compared with its record. The time of its save may be in the future if the
 * phone's clock was set back.
 */
export const hasWaited = ({ time }: Save, { before }: Part): boolean =>
  before !== undefined && Math.abs(Date.now() - Date.parse(time)) > WAITED_MS;

/** A new address changes the position as well, and both the app and the backend look up a missing position. */
const POSITION = ['latitude', 'longitude'];
const WITH_ADDRESS = [['address', ...POSITION]];

/**
 * Returns a value in a form that can be compared. Amounts may come back with more or fewer digits, and empty
 * text or lists as null.
 */
function plain(value: unknown): string {
  const text = (typeof value === 'object' ? JSON.stringify(value ?? '') : String(value ?? '')).trim();
  if (['""', '[]'].includes(text)) return '';
  return /^-?\d+\.\d+$/.test(text) ? text.replace(/\.?0+$/, '') : text;
}
const isSame = (one: unknown, other: unknown): boolean => plain(one) === plain(other);

function changedByOthers(
  { data, before = {} }: Part,
  present: Body,
  { backendValues, lists = [] }: ComparisonRules,
): string[] {
  const entered = backendValues(data);
  const isOwn = (name: string) =>
    POSITION.includes(name) && ('address' in entered || isSame(before[name], null));
  return Object.keys(entered).filter(
    (name) =>
      name in before &&
      !lists.includes(name) &&
      !isOwn(name) &&
      !isSame(present[name], before[name]) &&
      !isSame(present[name], entered[name]),
  );
}

export interface Conflict {
  /**
   * The part that waits for the user to decide. The user is told the present values. When the part is sent
   * again, only later changes count as conflicts.
   */
  aside: Part;
  /** The part that is sent at once. */
  left: Part | null;
  reason: string;
}

/**
 * Checks whether somebody else has changed the same fields, and splits the change if so. Otherwise returns
 * null.
 */
export function findConflict(part: Part, record: object): Conflict | null {
  const { comparison, fieldOf = String } = kindOf(part);
  if (!comparison) return null;
  const present = comparison.backendValues(record as Body);
  const changed = changedByOthers(part, present, comparison);
  if (changed.length === 0) return null;
  const fields = withGroups(changed, [...comparison.together, ...WITH_ADDRESS]);
  const isAside = (name: string) => fields.has(fieldOf(name) ?? '');
  const left = withFields(part, (name) => !isAside(name));
  // The waiting fields only need a key of their own if others are sent.
  const aside = left ? withFields({ ...part, key: makeId('change', 9) }, isAside)! : part;
  const before = Object.fromEntries(
    Object.keys(part.before ?? {}).map((name) => [name, present[name] ?? null]),
  );
  const reason = presentValues(changed, present, comparison, '后来已改为 ').join('\n');
  return { aside: { ...aside, before, isConflict: true }, left, reason };
}

/**
 * Describes what the user has entered in a change that conflicts with a colleague's. Returns null for other
 * parts, and if it can't be decrypted.
 */
export function conflictingValues(part: Part): string | null {
  const { comparison } = kindOf(part);
  if (!comparison || !part.isConflict || withoutSealed(part.data) !== part.data) return null;
  const entered = comparison.backendValues(part.data);
  return presentValues(Object.keys(entered), entered, comparison).join('；');
}

/**
 * Adds to each change the values that the backend had before. If the user changes a field again while an
 * earlier change of it is waiting, the value from before both is used, because the user hasn't seen what a
 * colleague may have entered since.
 */
export function withKnownValues(save: Save, waiting: readonly Save[]): Save {
  const id = presentId(save.id);
  const ofRecord = waiting
    .filter((other) => other.account === save.account && presentId(other.id) === id)
    .map(decryptWaiting);
  const view = ofRecord.findLast((other) => other.view)?.view;
  const changes = ofRecord.filter(({ refused }) => refused === undefined).flatMap(({ parts }) => parts);
  // Refused changes don't count: the user was told the colleague's value, and may replace it.
  const valuesBefore = Object.fromEntries(
    changes.flatMap(({ kind, data, before = {} }) =>
      Object.keys(kindOf({ kind }).comparison?.backendValues(data) ?? {})
        .filter((name) => name in before)
        .map((name) => [name, before[name]]),
    ),
  ) as Body;
  const parts = save.parts.map((part) => {
    const { comparison } = kindOf(part);
    const record = comparison?.known(id) ?? view;
    if (!comparison || !record || part.before) return part;
    const values = { ...comparison.backendValues(record as Body), ...valuesBefore };
    const names = Object.keys(comparison.backendValues(part.data));
    return { ...part, before: Object.fromEntries(names.map((name) => [name, values[name] ?? null])) };
  });
  return { ...save, parts };
}

/**
 * Updates the known values of a waiting change after an earlier one has arrived. If a field was changed twice
 * without signal, the first change must not be mistaken for a colleague's.
 */
export function withAccepted(part: Part, given: Part): Part {
  const { comparison } = kindOf(given);
  if (!comparison || !part.before || part.key === given.key) return part;
  const values = Object.entries(comparison.backendValues(given.data)).filter(
    ([name]) => name in part.before!,
  );
  return values.length > 0 ? { ...part, before: { ...part.before, ...Object.fromEntries(values) } } : part;
}
