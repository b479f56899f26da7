import { listChange, withListChange } from './changes';
import { readStoredList, trimmedText } from './fields';

/** A lead's tags are stored in `follow_up_tag` as a JSON list. */

const asTags = (list: readonly unknown[]): string[] => list.filter(Boolean).map(String);

/** Reads a list of tags. Text that isn't a JSON list counts as one tag. */
export const parseTags = (value: unknown): string[] => asTags(readStoredList(value) ?? [trimmedText(value)]);

export const serializeTags = (tags: readonly unknown[]): string => JSON.stringify([...new Set(asTags(tags))]);

/**
 * Applies the user's changes to a lead's present tags: what was added to and removed from the tags `shown`. A
 * colleague may have changed the tags in the meantime.
 */
export function withChosenTags(present: unknown, chosen: unknown, shown: unknown): string {
  const change = listChange(parseTags(chosen), parseTags(shown), String);
  return serializeTags(withListChange(parseTags(present), change, String));
}

type Tagged = { follow_up_tag?: unknown };

/** Applies `withChosenTags` to changes of a lead, if they include its tags. */
export function onPresentTags<Changes extends Tagged>(
  present: Tagged,
  changes: Changes,
  shown: Tagged,
): Changes {
  const { follow_up_tag: chosen } = changes;
  if (chosen === undefined) return changes;
  return { ...changes, follow_up_tag: withChosenTags(present.follow_up_tag, chosen, shown.follow_up_tag) };
}
