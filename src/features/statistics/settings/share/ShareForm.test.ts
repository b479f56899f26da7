import { afterEach, expect, it, vi } from 'vitest';

import { keyValue } from '@/platform/keyValue';

import { readShareSettings } from '../shareSettings';
import { customShareText } from '../shareTemplate';
import { markedRuns, withVariable } from './editorText';
import { ShareForm, sizeIn } from './ShareForm';

afterEach(() => vi.restoreAllMocks());

it.each<[string, string, (form: ShareForm) => void, string]>([
  ['tapping the text box stores nothing', '', (form) => form.beginTemplate(), ''],
  [
    'tapping the text box after removing the template stores nothing',
    '甲',
    (form) => [form.removeTemplate(), form.beginTemplate()],
    '',
  ],
  ['inserting a variable starts a template', '', (form) => form.insertVariable('@序号'), '@序号'],
  ['a variable is appended to the template', '甲', (form) => form.insertVariable('@序号'), '甲@序号'],
  ['clearing the text removes the template', '甲', (form) => form.editTemplate(''), ''],
])('share template editor: %s', async (_, before, act, after) => {
  for (const end of ['leave', 'saveSettings'] as const) {
    await customShareText.write(before);
    const form = new ShareForm();
    await form.loadTemplate();
    act(form);
    await form[end]();
    expect(await customShareText.read()).toBe(after);
  }
});

it('keeps an emptied template empty, and hands typed text to the full-screen editor', async () => {
  await customShareText.write('甲');
  const form = new ShareForm();
  await form.loadTemplate();
  form.editTemplate('');
  form.beginTemplate();
  expect(form.current().template).toBe('');
  form.editTemplate('乙');
  expect(await form.storeTemplateForEditor()).toBe(true);
  expect(await customShareText.read()).toBe('乙');
});

it("doesn't remove a template that couldn't be read", async () => {
  await customShareText.write('甲');
  vi.spyOn(console, 'error').mockImplementation(() => undefined);
  vi.spyOn(keyValue, 'get').mockRejectedValueOnce(new Error('busy'));
  const form = new ShareForm();
  await form.loadTemplate();
  await form.saveSettings();
  await form.leave();
  expect(await customShareText.read()).toBe('甲');
});

it('stores a changed field at once, but restored defaults only on save', async () => {
  const form = new ShareForm();
  form.updateSetting('title', '日报');
  await vi.waitFor(async () => expect((await readShareSettings()).title).toBe('日报'));
  form.reset();
  await form.leave();
  expect((await readShareSettings()).title).toBe('日报');
  await form.saveSettings();
  expect((await readShareSettings()).title).toBe('工作统计');
});

it('keeps sizes within their limits', () => {
  expect(['1000', '', '0', 'x', '3', '350px'].map((text) => sizeIn(text, 'maxWidth'))).toEqual([
    800, 400, 400, 400, 200, 350,
  ]);
});

it('inserts a variable on its own line, and highlights everything that looks like one', () => {
  expect(['', '甲', '甲\n'].map((text) => withVariable(text, '@序号'))).toEqual([
    '@序号\n',
    '甲\n@序号\n',
    '甲\n@序号\n',
  ]);
  const marked = markedRuns('@甲 个 @ @@乙，').map(({ text, isVariable }) =>
    isVariable ? `[${text}]` : text,
  );
  expect(marked.join('')).toBe('[@甲] 个 @ @[@乙，]');
});
