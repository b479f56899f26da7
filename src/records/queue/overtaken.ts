import { makeId } from '@/core/lib/ids';
import { withGroups } from '@/records/base/changes';
import { withoutSealed } from '@/records/base/sealedText';

import { withFields } from './decisions';
import { type Compared, kindOf } from './parts';
import { presentValues } from './presentValues';
import { presentId } from './recordIds';
import type { Body, Part, Save } from './saves';

/**
 * A salesman without signal puts a follow-up off to Friday, and a colleague agrees on Tuesday with the same customer.
 * Sent an hour later, Friday would undo Tuesday without a word. So a change that has waited is compared with its record
 * first: a field that holds neither what this phone knew nor what the change brings was changed by another. It stays as it
 * is, with those that belong to it, and its change waits for its user.
 */

/** A change that goes out sooner asks for nothing. */
const WAITED_MS = 60_000;

/** On a phone whose clock was set back a save seems to be of the future. */
export const hasWaited = ({ time }: Save, { before }: Part): boolean =>
  before !== undefined && Math.abs(Date.now() - Date.parse(time)) > WAITED_MS;

/** An address brings its position along, and both the app and the backend look up one that is missing. */
const POSITION = ['latitude', 'longitude'];
const WITH_ADDRESS = [['address', ...POSITION]];

/** Amounts come back with more or fewer digits, and an empty text or list as none. */
function plain(value: unknown): string {
  const text = (typeof value === 'object' ? JSON.stringify(value ?? '') : String(value ?? '')).trim();
  if (['""', '[]'].includes(text)) return '';
  return /^-?\d+\.\d+$/.test(text) ? text.replace(/\.?0+$/, '') : text;
}
const isSame = (one: unknown, other: unknown): boolean => plain(one) === plain(other);

function changedByOthers(
  { data, before = {} }: Part,
  present: Body,
  { told, lists = [] }: Compared,
): string[] {
  const brought = told(data);
  const isOwn = (name: string) =>
    POSITION.includes(name) && ('address' in brought || isSame(before[name], null));
  return Object.keys(brought).filter(
    (name) =>
      name in before &&
      !lists.includes(name) &&
      !isOwn(name) &&
      !isSame(present[name], before[name]) &&
      !isSame(present[name], brought[name]),
  );
}

export interface Overtaken {
  /** Waits for its user. He is told the present values: tried again, it gives way only to others. */
  aside: Part;
  /** Goes out at once. */
  left: Part | null;
  reason: string;
}

/** Null when nothing speaks against the change. */
export function overtakenBy(part: Part, record: object): Overtaken | null {
  const { compared, fieldOf = String } = kindOf(part);
  if (!compared) return null;
  const present = compared.told(record as Body);
  const changed = changedByOthers(part, present, compared);
  if (changed.length === 0) return null;
  const fields = withGroups(changed, [...compared.together, ...WITH_ADDRESS]);
  const isAside = (name: string) => fields.has(fieldOf(name) ?? '');
  const left = withFields(part, (name) => !isAside(name));
  // Only beside fields that go out do those that wait need a key of their own.
  const aside = left ? withFields({ ...part, key: makeId('change', 9) }, isAside)! : part;
  const before = Object.fromEntries(
    Object.keys(part.before ?? {}).map((name) => [name, present[name] ?? null]),
  );
  const reason = presentValues(changed, present, compared, '后来已改为 ').join('\n');
  return { aside: { ...aside, before, isOvertaken: true }, left, reason };
}

/** What the user has entered in an overtaken change. Null for all else, and for what no key opens. */
export function overtakenValues(part: Part): string | null {
  const { compared } = kindOf(part);
  if (!compared || !part.isOvertaken || withoutSealed(part.data) !== part.data) return null;
  const entered = compared.told(part.data);
  return presentValues(Object.keys(entered), entered, compared).join('；');
}

/**
 * Notes at each change what the backend had told of its fields. A number that the user has typed without signal hides the
 * one that a colleague enters meanwhile: typing it again is compared with what he saw before both.
 */
export function withKnown(save: Save, waiting: readonly Save[], open: (save: Save) => Save): Save {
  const id = presentId(save.id);
  const ofRecord = waiting
    .filter((other) => other.account === save.account && presentId(other.id) === id)
    .map(open);
  const view = ofRecord.findLast((other) => other.view)?.view;
  const changes = ofRecord.filter(({ refused }) => refused === undefined).flatMap(({ parts }) => parts);
  // An overtaken remark hides nothing: told of the colleague's, its user may type over that.
  const hidden = Object.fromEntries(
    changes.flatMap(({ kind, data, before = {} }) =>
      Object.keys(kindOf({ kind }).compared?.told(data) ?? {})
        .filter((name) => name in before)
        .map((name) => [name, before[name]]),
    ),
  ) as Body;
  const parts = save.parts.map((part) => {
    const { compared } = kindOf(part);
    const record = compared?.known(id) ?? view;
    if (!compared || !record || part.before) return part;
    const told = { ...compared.told(record as Body), ...hidden };
    const names = Object.keys(compared.told(part.data));
    return { ...part, before: Object.fromEntries(names.map((name) => [name, told[name] ?? null])) };
  });
  return { ...save, parts };
}

/** A number is typed twice without signal: when the first has arrived, the second must not take it for a colleague's. */
export function withGiven(part: Part, given: Part): Part {
  const { compared } = kindOf(given);
  if (!compared || !part.before || part.key === given.key) return part;
  const told = Object.entries(compared.told(given.data)).filter(([name]) => name in part.before!);
  return told.length > 0 ? { ...part, before: { ...part.before, ...Object.fromEntries(told) } } : part;
}
