import { wordList } from '../rules/wordList';

export const DEFAULT_QUICK_NOTES: readonly string[] = [
  '已电话联系，未接通',
  '已加微信，待跟进',
  '有意向，需报价',
  '已和其他售电公司签约',
  '暂无意向',
];

/** The notes that the lead list offers; the customer and visit forms have their own. */
const templates = wordList('quick_notes', DEFAULT_QUICK_NOTES);

export const readNoteTemplates = templates.read;

/** Replaces `old` with `text`. If `old` is null, adds the text; if `text` is null, deletes `old`. */
function withTemplate(list: readonly string[], old: string | null, text: string | null): string[] {
  if (text === null) return list.filter((template) => template !== old);
  return old !== null && list.includes(old)
    ? list.map((template) => (template === old ? text : template))
    : [...list, text];
}

/** Makes the same change in the stored list and returns the new list. */
export const changeNoteTemplate = (
  shown: readonly string[],
  old: string | null,
  text: string | null,
): Promise<string[]> => templates.change((list) => withTemplate(list, old, text), shown);
