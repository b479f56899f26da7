import { people } from '~server/company/seed/people';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { keyValueFaults } from '@/platform/keyValue/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import type { LeadFollowup, LeadFollowupRow } from '@/records/base/leadTypes';
import {
  addLocalOutcallCustomer,
  deleteLeadFollowup,
  readNetLeadFollowups,
  flushPendingLeadOps,
  getCachedCustomers,
  getCachedFollowups,
  getLocalFollowupRecords,
  getLocalOutcallCustomer,
  saveCachedCustomers,
  saveCachedFollowup,
  saveCachedFollowups,
  saveOutcallFollowups,
} from '@/records/leads';

import { readVisibleFollowups } from '../history/visibleFollowups';
import { dayHeading, inRange, loadDatedFollowups, selectionCopyLines, singleCopyText } from './followupDays';
import { FollowupEntry, type FollowupForm, parseTags } from './FollowupEntry';
import { loadLeadFollowups, removeFollowup } from './leadFollowups';

const company = await companyForTests();
const LEAD = { name: '甲', phone: '138', customer_status: '待跟进', follow_up_tag: '高价客户、已报价' };
let id: string;

async function entryWith(form: Partial<FollowupForm>, editId = '') {
  const entry = new FollowupEntry(id, editId);
  await entry.open();
  entry.edit(form);
  return entry;
}
const submit = async (form: Partial<FollowupForm>, editId = '') =>
  (await entryWith(form, editId)).handleSubmit();
const lead = () => getLocalOutcallCustomer(id);

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => void vi.useRealTimers());

it.each([
  ['["a b", " c ", ""]', ['a b', 'c']],
  ['a、b，c, d', ['a', 'b', 'c', 'd']],
  ['[a', ['[a']],
  [null, []],
])('reads the tags in %s', (stored, tags) => expect(parseTags(stored)).toEqual(tags));

describe('in the offline edition', () => {
  beforeEach(async () => {
    await setAppMode('offline');
    await addLocalOutcallCustomer({ ...LEAD, id: (id = 'a') });
  });

  it("a new follow-up updates its lead; editing an older one leaves the lead's last note alone", async () => {
    await saveCachedCustomers([{ ...LEAD, id, customer_name: '甲' }]);
    expect(await submit({ note: '  ' })).toBeNull();
    await submit({ note: ' 第一次 ', customerStatus: '', entryStatus: '已入市', nextAction: '明天' });
    const [first] = await getCachedFollowups(id);
    expect(first).toMatchObject({
      content: '第一次',
      type: '电话',
      call_status: '未联系',
      next_action: '明天',
    });
    expect(await lead()).toMatchObject({
      customer_status: '待跟进',
      market_status: '已入市',
      follow_up_tag: LEAD.follow_up_tag,
      last_contact_time: first!.created_at,
    });

    await submit({ note: '长'.repeat(60), nextAction: '' }, first!.id);
    expect(await lead()).toMatchObject({ last_note: '长'.repeat(60) });
    expect(await getCachedCustomers()).toMatchObject([{ last_followup_note: '长'.repeat(50) }]);
    await submit({ note: '第二次', tags: [] });
    await submit({ note: '改过' }, first!.id);
    expect(await lead()).toMatchObject({ last_note: '第二次', follow_up_tag: '[]' });
    expect(await getCachedCustomers()).toMatchObject([{ last_followup_note: '第二次' }]);
    const edited = (await getCachedFollowups(id)).find((one) => one.id === first!.id);
    expect(edited).toMatchObject({ content: '改过', created_at: first!.created_at });
    expect(edited).not.toHaveProperty('next_action');
  });

  it('editing a follow-up stored by an older version keeps its time and author', async () => {
    const time = '2026-01-02T03:04:05.000Z';
    const row = { id: 'r', customer_id: id, contact_type: 'wechat', contact_time: time, created_at: '' };
    await saveOutcallFollowups([{ ...row, notes: '旧', created_by: '李娜' }]);
    const entry = await entryWith({}, 'r');
    expect(entry.current().form).toMatchObject({ note: '旧', channel: '微信' });
    entry.edit({ note: '新' });
    keyValueFaults.fail = (operation) => operation === 'set';
    expect(await entry.handleSubmit()).toBeNull();
    expect(await getLocalFollowupRecords(id)).toHaveLength(1);
    keyValueFaults.fail = null;
    await entry.handleSubmit();
    expect((await loadLeadFollowups(id)).followups).toMatchObject([
      { id: 'r', content: '新', created_at: time, created_by: '李娜' },
    ]);
  });

  it('old follow-ups without an ID can be edited and deleted', async () => {
    const followup = { customer_id: id, type: '电话', created_at: '2026-01-02T03:04:05.000Z' };
    const stored = ['旧', '错'].map((content) => ({ ...followup, content }));
    await saveCachedFollowups(stored as LeadFollowup[]);
    const [old, wrong] = (await loadLeadFollowups(id)).followups;
    await submit({ note: '新' }, old!.id);
    await removeFollowup(wrong!, id, []);
    expect((await loadLeadFollowups(id)).followups).toMatchObject([{ ...followup, content: '新' }]);
    expect(await readVisibleFollowups()).toMatchObject({ cached: [{ content: '新' }] });

    const row = { customer_id: id, contact_type: 'phone', contact_time: followup.created_at, notes: '行' };
    await saveOutcallFollowups([row as LeadFollowupRow]);
    const [first] = (await loadLeadFollowups(id)).followups;
    expect(first).toMatchObject({ notes: '行' });
    await submit({ note: '改' }, first!.id);
    expect((await loadLeadFollowups(id)).followups).toMatchObject([{ content: '新' }, { content: '改' }]);
  });

  it('editing a quick note keeps its type and adds no call result', async () => {
    const note = { id: 'n', customer_id: id, type: '备注', created_at: new Date().toISOString() };
    await saveCachedFollowup({ ...note, content: '年低到期' }, { keepsTime: true });
    await submit({ note: '年底到期' }, 'n');
    const [mended] = await getCachedFollowups(id);
    expect(mended).toMatchObject({ ...note, content: '年底到期' });
    expect(mended!.call_status).toBeUndefined();
  });

  it("deleting a follow-up restores the lead's previous note", async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    for (const [channel, note] of [
      ['微信', '周五在'],
      ['状态', '客户状态: 有意向'],
      ['电话', '空号'],
    ]) {
      vi.setSystemTime(Date.now() + 60_000);
      await submit({ channel, note });
    }
    for (const left of ['周五在', '周五在', null]) {
      const [deleted, ...others] = (await loadLeadFollowups(id)).followups;
      await removeFollowup(deleted!, id, others);
      expect((await lead())!.last_note).toBe(left);
    }
  });

  it("editing an older follow-up doesn't change the last contact time", async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    await submit({ note: '一' });
    const [first] = await getCachedFollowups(id);
    vi.setSystemTime(Date.now() + 60_000);
    await submit({ note: '二' });
    const { last_contact_time } = (await lead())!;
    await submit({ note: '一，改' }, first!.id);
    expect((await lead())!.last_contact_time).toBe(last_contact_time);
  });

  it('a follow-up that is not found cannot be saved', async () => {
    expect(await submit({ note: '新' }, 'gone')).toBeNull();
    expect(shownAlerts.at(-1)).toMatchObject({ title: '错误', message: '加载跟进记录失败' });
  });

  it('groups follow-ups by local day, starts the week on Sunday and copies them as text', async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 2, 12) });
    const at = (day: number, hour: number) => new Date(2026, 2, day, hour, 7).toISOString();
    const made = { customer_id: id, type: '电话' };
    for (const followup of [
      { ...made, id: 'saturday', created_at: at(0, 23), content: '周六' },
      { ...made, id: 'monday', created_at: at(2, 0), customer_name: '甲', created_by: '王磊' },
      { ...made, id: 'sunday', created_at: at(1, 0) },
      { ...made, id: 'deleted', created_at: at(2, 1), _deleted: true },
    ]) {
      await saveCachedFollowup(followup, { keepsTime: true });
    }
    const list = await loadDatedFollowups();
    expect(inRange(list, 'week').map(({ day }) => dayHeading(day))).toEqual(['2026/3/2', '2026/3/1']);
    expect(inRange(list, 'yesterday')).toMatchObject([{ followup: { id: 'sunday' } }]);
    expect(singleCopyText(list[0]!.followup)).toBe('客户: 甲\n类型: 电话\n时间: 3月2日 00:07\n操作人: 王磊');
    expect(selectionCopyLines(list, new Set(['saturday', 'monday']))).toEqual([
      '客户: 甲 | 时间: 3月2日 00:07',
      '内容: 周六 | 时间: 2月28日 23:07',
    ]);
  });
});

describe('with the backend', () => {
  beforeEach(async () => {
    await signInOnPhone(company, people.wangLei);
    id = (await company.as(people.wangLei).post('/api/v1/leads', LEAD)).data.id;
  });

  it('a refused follow-up stays in the form with the reason, and can be saved again', async () => {
    company.faults.answer(/POST .*followups/, 400, { code: 400, msg: '内容太长' }, 1);
    const entry = await entryWith({ note: '一', result: '无法接通' });
    expect(await entry.handleSubmit()).toBeNull();
    expect(shownAlerts.at(-1)).toMatchObject({ title: '错误', message: '内容太长' });
    expect((await loadLeadFollowups(id)).followups).toEqual([]);
    entry.edit({ note: '二' });
    expect(await entry.handleSubmit()).toMatchObject({ isWaiting: false });
    expect((await readNetLeadFollowups(id)).followups).toMatchObject([
      { content: '二', call_status: '无法接通' },
    ]);
    expect((await loadLeadFollowups(id)).followups).toMatchObject([{ content: '二' }]);
  });

  it('a follow-up is saved even if the change to its lead is refused', async () => {
    company.faults.answer(/PUT .*leads\/[^/]+$/, 403, { code: 403, msg: '没有权限' }, 1);
    expect(await submit({ note: '一' })).toMatchObject({
      isWaiting: false,
      failures: [{ reason: '没有权限' }],
    });
    expect((await readNetLeadFollowups(id)).followups).toHaveLength(1);
    expect((await loadLeadFollowups(id)).followups).toMatchObject([{ content: '一' }]);
    expect(await lead()).toMatchObject({ _refused: '没有权限' });
  });

  it('saving waits for the lead to load, and keeps what was already chosen', async () => {
    const release = company.faults.hold(/GET .*leads/);
    const entry = new FollowupEntry(id, '');
    void entry.open();
    entry.edit({ note: '快', customerStatus: '有意向' });
    const saved = entry.handleSubmit();
    await eventually(() => expect(entry.current().isSaving).toBe(true));
    release();
    await saved;
    expect(await lead()).toMatchObject({ ...LEAD, customer_status: '有意向' });
  });

  it('a follow-up keeps statuses and tags that a colleague has changed meanwhile', async () => {
    const entry = await entryWith({ note: '约了周三', entryStatus: '已入市' });
    const theirs = { customerStatus: '有意向', followUpTag: '["重点跟进"]' };
    await company.as(people.wangLei).put(`/api/v1/leads/${id}`, theirs);
    await entry.handleSubmit();
    const { data } = await company.as(people.wangLei).get(`/api/v1/leads/${id}`);
    expect(data).toMatchObject({ ...theirs, entryStatus: '已入市', lastNote: '约了周三' });
  });

  it('a follow-up adds its tag to those that a colleague has changed meanwhile', async () => {
    const entry = await entryWith({ note: '约了周三', tags: ['高价客户', '已报价', '已加微信'] });
    const change = (followUpTag: string) =>
      company.as(people.wangLei).put(`/api/v1/leads/${id}`, { followUpTag });
    await change('["高价客户","已报价","重点跟进"]');
    await entry.loadLead();
    expect(entry.current().form.tags).toEqual(['高价客户', '已报价', '重点跟进', '已加微信']);
    await change('["重点跟进"]');
    await entry.handleSubmit();
    expect((await lead())!.follow_up_tag).toBe('["重点跟进","已加微信"]');
  });

  it("a follow-up saved offline is uploaded later and keeps the lead's tags", async () => {
    await company.offline();
    expect(await submit({ note: '断网', entryStatus: '已入市' })).toMatchObject({ isWaiting: true });
    expect((await loadLeadFollowups(id)).followups).toMatchObject([{ content: '断网' }]);
    await company.online();
    await flushPendingLeadOps();
    expect(await lead()).toMatchObject({ ...LEAD, last_note: '断网', entry_status: '已入市' });
    expect((await loadLeadFollowups(id)).followups).toHaveLength(1);
  });

  it('a follow-up from the backend is edited in place, and stays hidden if deleting it fails', async () => {
    await company.as(people.wangLei).post(`/api/v1/leads/${id}/followups`, { type: 'wechat', content: '旧' });
    const [theirs] = (await loadLeadFollowups(id)).followups;
    // Later than the backend's follow-up, but in UTC: as text, it would sort before a "+08:00" time.
    const created_at = new Date(Date.now() + 5000).toISOString();
    await saveCachedFollowup({ id: 'later', customer_id: id, created_at }, { keepsTime: true });
    await submit({ note: '新' }, theirs!.id);
    expect((await readNetLeadFollowups(id)).followups).toMatchObject([{ content: '新', type: '微信' }]);
    const [later, edited] = (await loadLeadFollowups(id)).followups;
    const { server_id, created_by } = theirs!;
    expect(edited).toMatchObject({ content: '新', server_id, created_by, created_at: theirs!.created_at });

    company.faults.refuse('DELETE');
    await deleteLeadFollowup(edited!, id);
    expect((await loadLeadFollowups(id)).followups).toEqual([later]);
  });
  it("hiding a colleague's follow-up on this phone doesn't change the lead's note", async () => {
    const colleague = company.as(people.wangLei);
    await colleague.post(`/api/v1/leads/${id}/followups`, { type: 'phone', content: '周五签约' });
    await colleague.put(`/api/v1/leads/${id}`, { lastNote: '周五签约' });
    await signInOnPhone(company, people.admin);
    const [theirs, ...others] = (await loadLeadFollowups(id)).followups;
    await removeFollowup(theirs!, id, others);
    expect((await lead())!.last_note).toBe('周五签约');
  });
});
