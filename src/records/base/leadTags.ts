import { listChange, withListChange } from './changes';

/** A lead's tags stand in its `follow_up_tag` as the text of a JSON list. */

const asTags = (list: readonly unknown[]): string[] => list.filter(Boolean).map(String);

/** Any other text is one tag. */
export function parseTags(value: unknown): string[] {
  if (Array.isArray(value)) return asTags(value);
  const text = String(value || '').trim();
  if (!text.startsWith('[')) return text ? [text] : [];
  try {
    return asTags(JSON.parse(text) as unknown[]);
  } catch {
    return [text];
  }
}

export const serializeTags = (tags: readonly unknown[]): string => JSON.stringify([...new Set(asTags(tags))]);

/** What was added to the tags `shown` and taken out of them, done to those `present`: others may have changed them since. */
export function withChosenTags(present: unknown, chosen: unknown, shown: unknown): string {
  const change = listChange(parseTags(chosen), parseTags(shown), String);
  return serializeTags(withListChange(parseTags(present), change, String));
}

type Tagged = { follow_up_tag?: unknown };

/** The same for what changes of a lead do to its tags. */
export function onPresentTags<Changes extends Tagged>(
  present: Tagged,
  changes: Changes,
  shown: Tagged,
): Changes {
  const { follow_up_tag: chosen } = changes;
  if (chosen === undefined) return changes;
  return { ...changes, follow_up_tag: withChosenTags(present.follow_up_tag, chosen, shown.follow_up_tag) };
}
