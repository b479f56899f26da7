import { givenFields } from './fields';

/**
 * A save names only what its user has changed, so that it undoes nobody's work: what a form would write is compared
 * with what it would write had nobody touched it.
 */

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other);

/** Names of fields that make sense only together. */
type Groups<Name extends PropertyKey = PropertyKey> = readonly (readonly Name[])[];

/** With the fields that belong to them. */
export const withGroups = (names: readonly PropertyKey[], groups: Groups): ReadonlySet<PropertyKey> =>
  new Set([...names, ...groups.filter((group) => group.some((name) => names.includes(name))).flat()]);

/** Of what a form would write, the fields to write. */
export function changedFields<Written extends object>(
  written: Written,
  untouched: Written,
  groups: Groups<keyof Written> = [],
): Partial<Written> {
  const given = Object.entries(givenFields(written));
  const changed = given.filter(([name, value]) => !isSame(value, untouched[name as keyof Written]));
  const named = withGroups(
    changed.map(([name]) => name),
    groups,
  );
  return Object.fromEntries(given.filter(([name]) => named.has(name))) as Partial<Written>;
}

/** A form, and the same as it was filled in last. */
export interface FilledForm<Form> {
  form: Form;
  untouched: Form;
}

/**
 * Lays in what was read by now, but for what the user has changed and what makes sense only with that. Of these `lists`
 * the user changes single entries, and the others are as they were read.
 */
export function refilled<Form extends object>(
  { form, untouched }: FilledForm<Form>,
  read: Partial<Form>,
  groups: Groups<keyof Form> = [],
  lists: readonly (keyof Form)[] = [],
  keyOf: KeyOf<unknown> = itself,
): FilledForm<Form> {
  const names = Object.keys(form) as (keyof Form)[];
  const touched = names.filter((name) => !isSame(form[name], untouched[name]));
  const held = withGroups(touched, groups);
  const only = (passes: (name: keyof Form) => boolean) =>
    Object.fromEntries(Object.entries(read).filter(([name]) => passes(name as keyof Form)));
  const merged = lists.flatMap((name) => {
    const [own, before, now] = [form[name], untouched[name], read[name]];
    if (!Array.isArray(own) || !Array.isArray(before) || !Array.isArray(now)) return [];
    return [[name, withListChange(now, listChange(own, before, keyOf), keyOf)]];
  });
  return {
    form: { ...form, ...only((name) => !held.has(name)), ...Object.fromEntries(merged) },
    untouched: { ...untouched, ...only((name) => !held.has(name) || touched.includes(name)) },
  };
}

/** What was added to a list and taken out of it, to be done to the list as it is by then. */
export interface ListChange<Item> {
  added: Item[];
  removed: Item[];
}

type KeyOf<Item> = (item: Item) => unknown;

/** A record by its id, anything else by itself. */
const itself = (item: unknown): unknown => (item as { id?: unknown } | null)?.id ?? item;

/** Takes each of the others out once: a list may hold the same twice. */
function without<Item>(list: readonly Item[], others: readonly Item[], keyOf: KeyOf<Item>): Item[] {
  const keys = others.map(keyOf);
  return list.filter((item) => {
    const at = keys.indexOf(keyOf(item));
    if (at >= 0) keys.splice(at, 1);
    return at < 0;
  });
}

export const listChange = <Item>(
  present: readonly Item[],
  untouched: readonly Item[],
  keyOf: KeyOf<Item>,
): ListChange<Item> => ({
  added: without(present, untouched, keyOf),
  removed: without(untouched, present, keyOf),
});

export const withListChange = <Item>(
  list: readonly Item[],
  { added, removed }: ListChange<Item>,
  keyOf: KeyOf<Item>,
): Item[] => {
  const rest = without(list, removed, keyOf);
  return [...rest, ...without(added, rest, keyOf)];
};
