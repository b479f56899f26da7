import { FOLLOW_UP_TAGS } from '@/records/vocabulary/vocabularies';

import { wordList } from '../rules/wordList';

/** The user's own list of tags to choose from. Each change returns the new list; no lead is changed. */
const library = wordList('follow_up_tag_lib_v1', FOLLOW_UP_TAGS);

type Shown = readonly string[];

export const defaultFollowUpTags = (): string[] => [...FOLLOW_UP_TAGS];

export const getFollowUpTagLib = library.read;
/** Offered to screens; none calls it. */
export const saveFollowUpTagLib = library.write;

export function addFollowUpTag(text: string, shown?: Shown): Promise<string[]> {
  const tag = text.trim();
  return library.change((tags) => (!tag || tags.includes(tag) ? tags : [...tags, tag]), shown);
}

export function renameFollowUpTag(old: string, text: string, shown?: Shown): Promise<string[]> {
  const name = text.trim();
  return library.change(
    (tags) => (name && tags.includes(old) ? tags.map((tag) => (tag === old ? name : tag)) : tags),
    shown,
  );
}

export const removeFollowUpTag = (tag: string, shown?: Shown): Promise<string[]> =>
  library.change((tags) => tags.filter((other) => other !== tag), shown);
