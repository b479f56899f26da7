import { expect, it } from 'vitest';

import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';

import {
  addCustomTemplate,
  DEFAULT_TEMPLATES,
  getAllNoteTemplates,
  getCustomTemplates,
  getFrequentNotes,
  removeCustomTemplate,
  resetNoteUsage,
  trackNoteUsage,
} from './quickNotes';

const builtIn = DEFAULT_TEMPLATES.map(({ label }) => label);
const use = async (text: string, times: number) => {
  for (let time = 0; time < times; time++) await trackNoteUsage(text);
};
const frequentLabels = async () => (await getFrequentNotes()).map(({ label }) => label);

it('lists the five most used notes as frequent after five uses, ties by first use', async () => {
  await trackNoteUsage('  ');
  await use('偶尔', 4);
  expect(await getFrequentNotes()).toEqual([]);

  await use('丁', 5);
  await use('乙', 6);
  await use('甲', 9);
  await use(' 丙 ', 6);
  await use('已签约', 5);
  await use('戊', 5);
  expect(await frequentLabels()).toEqual(['甲', '乙', '丙', '丁', '已签约']);
  expect((await getFrequentNotes()).slice(3)).toEqual([
    { label: '丁', icon: 'note-sticky', color: '#8c8c8c', count: 5 },
    { ...DEFAULT_TEMPLATES[0], count: 5 },
  ]);
});

it('a note removed from the frequent ones never returns, not even as a filter', async () => {
  await use('已签约', 5);
  await resetNoteUsage('已签约');
  await use('已签约', 6);
  expect(await getFrequentNotes()).toEqual([]);
  expect(await getAllNoteTemplates()).toEqual(builtIn.slice(1));
});

it('custom templates come first, newest first, without duplicates', async () => {
  expect(await addCustomTemplate(' ')).toEqual([]);
  await addCustomTemplate('B');
  await addCustomTemplate(' A ');
  expect(await addCustomTemplate('B')).toEqual(['A', 'B']);
  await resetNoteUsage('B');
  expect(await getAllNoteTemplates()).toEqual(['A', ...builtIn]);
  expect(await removeCustomTemplate('A')).toEqual(['B']);
});

it('a storage error never overwrites templates or reports unsaved ones as saved', async () => {
  storedEntries.set('custom_note_templates', '["A"]');
  keyValueFaults.fail = (operation) => operation === 'get';
  expect(await addCustomTemplate('B')).toEqual([]);
  expect(await getAllNoteTemplates()).toEqual(builtIn);

  keyValueFaults.fail = (operation) => operation === 'set';
  expect(await addCustomTemplate('B')).toEqual(['A']);
  await resetNoteUsage('A');

  keyValueFaults.fail = null;
  expect(await getCustomTemplates()).toEqual(['A']);
  expect(storedEntries.has('deleted_note_tags')).toBe(false);
});
