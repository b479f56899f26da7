import { expect, it } from 'vitest';

import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import { changeNoteTemplate, DEFAULT_QUICK_NOTES, readNoteTemplates } from '../notes/noteTemplates';
import { addFollowUpTag, defaultFollowUpTags, getFollowUpTagLib, renameFollowUpTag } from './tagLibrary';
import { getTagColor, parseTags } from './tagText';

const KEY = 'follow_up_tag_lib_v1';

it.each([
  [null, []],
  ['["甲"," 乙 ",""]', ['甲', ' 乙 ']],
  [' 甲,乙 ', ['甲,乙']],
  ['[甲', ['[甲']],
  [123, ['123']],
])('reads the tag text %j as %j', (text, tags) => expect(parseTags(text)).toEqual(tags));

it('a custom tag gets its colour from its text', () => {
  expect(['abc', '高价客户'].map((tag) => getTagColor(tag).text)).toEqual(['#c2410c', '#be185d']);
});

it.each(['[]', '{}', 'x', '[" "]'])('uses the default tags if the library is stored as %s', async (text) => {
  storedEntries.set(KEY, text);
  expect(await getFollowUpTagLib()).toEqual(defaultFollowUpTags());
});

it('keeps all simultaneous changes to the tag library', async () => {
  await Promise.all([addFollowUpTag(' 甲 '), addFollowUpTag('乙'), renameFollowUpTag('已报价', '高价客户')]);
  expect(await getFollowUpTagLib()).toEqual(['高价客户', '重点跟进', '已拒绝', '甲', '乙']);
});

it("doesn't overwrite a tag library that can't be read", async () => {
  storedEntries.set(KEY, '["甲"]');
  keyValueFaults.fail = (operation) => operation === 'get';
  expect(await addFollowUpTag('乙', ['甲'])).toEqual(['甲']);
  expect(storedEntries.get(KEY)).toBe('["甲"]');
});

it('restores the default note templates on reopening after all were deleted', async () => {
  let shown = await readNoteTemplates();
  for (const note of DEFAULT_QUICK_NOTES) shown = await changeNoteTemplate(shown, note, null);
  expect([shown, await readNoteTemplates()]).toEqual([[], DEFAULT_QUICK_NOTES]);
  expect(await changeNoteTemplate(shown, null, '改天再打')).toEqual(['改天再打']);
});
