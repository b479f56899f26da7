import { definedFields } from './fields';

/**
 * A save contains only the fields that the user has changed, so that it doesn't overwrite a colleague's work.
 * To find them, what the form would write now is compared with what it would have written before any input.
 */

const isSame = (one: unknown, other: unknown): boolean =>
  one === other || JSON.stringify(one) === JSON.stringify(other);

/** Names of fields that make sense only together. */
type Groups<Name extends PropertyKey = PropertyKey> = readonly (readonly Name[])[];

/** Adds the fields that are grouped with the given ones. */
export const withGroups = (names: readonly PropertyKey[], groups: Groups): ReadonlySet<PropertyKey> =>
  new Set([...names, ...groups.filter((group) => group.some((name) => names.includes(name))).flat()]);

/** Returns the fields to save: those that the user has changed, and the ones grouped with them. */
export function changedFields<Written extends object>(
  written: Written,
  baseline: Written,
  groups: Groups<keyof Written> = [],
): Partial<Written> {
  const given = Object.entries(definedFields(written));
  const changed = given.filter(([name, value]) => !isSame(value, baseline[name as keyof Written]));
  const named = withGroups(
    changed.map(([name]) => name),
    groups,
  );
  return Object.fromEntries(given.filter(([name]) => named.has(name))) as Partial<Written>;
}

/** A form's current values, and the values it was last filled in with. */
export interface FilledForm<Form> {
  form: Form;
  baseline: Form;
}

/**
 * Fills newly read values into a form, except for fields that the user has changed and those grouped with them.
 * In the fields named by `lists`, the user's added and removed entries are applied to the newly read list.
 */
export function refilled<Form extends object>(
  { form, baseline }: FilledForm<Form>,
  read: Partial<Form>,
  groups: Groups<keyof Form> = [],
  lists: readonly (keyof Form)[] = [],
  keyOf: KeyOf<unknown> = itself,
): FilledForm<Form> {
  const names = Object.keys(form) as (keyof Form)[];
  const touched = names.filter((name) => !isSame(form[name], baseline[name]));
  const held = withGroups(touched, groups);
  const only = (passes: (name: keyof Form) => boolean) =>
    Object.fromEntries(Object.entries(read).filter(([name]) => passes(name as keyof Form)));
  const merged = lists.flatMap((name) => {
    const [own, before, now] = [form[name], baseline[name], read[name]];
    if (!Array.isArray(own) || !Array.isArray(before) || !Array.isArray(now)) return [];
    return [[name, withListChange(now, listChange(own, before, keyOf), keyOf)]];
  });
  return {
    form: { ...form, ...only((name) => !held.has(name)), ...Object.fromEntries(merged) },
    baseline: { ...baseline, ...only((name) => !held.has(name) || touched.includes(name)) },
  };
}

/** Items added to and removed from a list, to be applied to a newer version of that list. */
export interface ListChange<Item> {
  added: Item[];
  removed: Item[];
}

type KeyOf<Item> = (item: Item) => unknown;

/** Identifies a record by its id, and anything else by its value. */
const itself = (item: unknown): unknown => (item as { id?: unknown } | null)?.id ?? item;

/** Removes only one item for each of `others`, since a list may contain duplicates. */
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
  baseline: readonly Item[],
  keyOf: KeyOf<Item>,
): ListChange<Item> => ({
  added: without(present, baseline, keyOf),
  removed: without(baseline, present, keyOf),
});

export const withListChange = <Item>(
  list: readonly Item[],
  { added, removed }: ListChange<Item>,
  keyOf: KeyOf<Item>,
): Item[] => {
  const rest = without(list, removed, keyOf);
  return [...rest, ...without(added, rest, keyOf)];
};
