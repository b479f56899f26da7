import { people } from '~server/company/seed/people';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { userName } from '@/core/session/signedIn';
import { companyForTests, signInOnPhone } from '@/core/testing';
import {
  addLocalOutcallCustomer,
  addLocalOutcallCustomers,
  getPendingLeadCreateViews,
  saveCachedFollowup,
  saveOutcallFollowups,
} from '@/records/leads';
import { shownPeople } from '@/records/people/testing';

import { FollowupEntry } from '../followups/FollowupEntry';
import {
  buildCopyText,
  filterRecords,
  groupByLead,
  loadRecordSources,
  NO_FILTER,
  type RecordFilter,
  type RecordSources,
  regionOptions,
  typeCountText,
} from './followupRecords';

const company = await companyForTests();
const found = (sources: RecordSources, filter: Partial<RecordFilter> = {}, people = shownPeople()) =>
  filterRecords(sources, { ...NO_FILTER, ...filter }, people);

describe('on a Sunday', () => {
  let sources: RecordSources;
  afterEach(() => void vi.useRealTimers());
  beforeEach(async () => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 31, 12) });
    await setAppMode('offline');
    await addLocalOutcallCustomers([
      {
        id: 'a',
        name: 'ABC',
        phone: '138',
        region: '喀什市',
        follow_up_tag: '["已报价","重点跟进"]',
        fixed_price: '0.5',
      },
      {
        id: 'b',
        name: '乙',
        region: '阿克苏市',
        customer_status: '有意向',
        electricity_usage: '150000',
        created_by: '李娜',
      },
    ]);
    const at = (month: number, day: number) => new Date(2026, month - 1, day, 0, 0).toISOString();
    for (const followup of [
      { id: 'a1', customer_id: 'a', type: '备注', content: '年底到期', created_at: at(5, 25) },
      { id: 'a2', customer_id: 'a', type: 'phone', created_at: at(5, 31) },
      { id: 'gone', customer_id: 'x', type: '电话', created_at: at(3, 2) },
      { id: 'b2', customer_id: 'b', _deleted: true },
    ]) {
      await saveCachedFollowup(followup, { keepsTime: true });
    }
    const row = { customer_id: 'b', contact_type: '微信', contact_time: at(3, 3), created_at: '' };
    await saveOutcallFollowups(['b1', 'b2'].map((id) => ({ ...row, id })));
    sources = await loadRecordSources();
  });

  it.each<[Partial<RecordFilter>, string]>([
    [{}, 'a2 a1 b1 gone'],
    [{ search: ' abc' }, 'a2 a1'],
    [{ search: '到期' }, 'a1'],
    [{ tag: '重点跟进' }, 'a2 a1'],
    [{ status: '待跟进', entry: '未入市' }, 'a2 a1 gone'],
    [{ region: '阿克苏', usage: '11-15万度电' }, 'b1'],
    [{ quoteLow: '便宜' }, 'a2 a1 b1 gone'],
    [{ quoteHigh: '0.5' }, 'a2 a1'],
    [{ time: 'today' }, 'a2'],
    [{ time: 'yesterday' }, ''],
    [{ time: 'week' }, 'a2 a1'],
    [{ time: 'quarter' }, 'a2 a1 b1'],
  ])('the filter %j keeps %s', (filter, ids) => {
    expect(
      found(sources, filter)
        .map(({ id }) => id)
        .join(' '),
    ).toBe(ids);
  });

  it('a follow-up without an author belongs to the owner of its lead', () => {
    const people = shownPeople({ selectedCreators: ['李娜'] }, { name: '王磊', id: '王磊' });
    expect(found(sources, {}, people).map(({ id }) => id)).toEqual(['b1']);
  });

  it('groups follow-ups by lead, counts them by type and copies them as text', () => {
    const groups = groupByLead(found(sources));
    expect(groups.map(({ customerName, count }) => `${customerName} ${count}`)).toEqual([
      'ABC 2',
      '乙 1',
      '未知客户 1',
    ]);
    expect(typeCountText(found(sources))).toBe('电话 2 · 微信 1 · 备注 1');
    expect((['all', 'last', 'nameNote'] as const).map((kind) => buildCopyText(kind, groups[0]!))).toEqual([
      '客户名称：ABC（共 2 条跟进记录）\n\n1. 05-31 00:00 · 电话沟通\n   （无内容）\n2. 05-25 00:00 · 操作 · 写备注\n   年底到期',
      '客户名称：ABC\n跟进时间：05-31 00:00\n跟进方式：电话沟通\n跟进内容：（无内容）',
      '客户名称：ABC\n手机号：138\n跟进标签：已报价、重点跟进\n备注：年底到期',
    ]);
    expect(regionOptions(sources.leads, {})).toEqual(['阿克苏市', '喀什市']);
    expect(regionOptions(sources.leads, { 喀什地区: 1 })).toEqual(['喀什市', '阿克苏市']);
  });
});

it("a follow-up on a colleague's lead belongs to the user who made it", async () => {
  await signInOnPhone(company, people.wangLei);
  await userName.write('王磊');
  const { leads } = await loadRecordSources();
  const entry = new FollowupEntry(leads.find(({ owner_user_id }) => owner_user_id === people.liNa)!.id, '');
  entry.edit({ note: '打过电话' });
  await entry.handleSubmit();
  const mine = shownPeople({ scope: 'self' }, { isNetwork: true, id: people.wangLei, name: '王磊' });
  expect(found(await loadRecordSources(), {}, mine)).toMatchObject([{ content: '打过电话' }]);
});

it("an account keeps its follow-ups after a name change, and gets none of a namesake's", async () => {
  await signInOnPhone(company, people.wangLei);
  await userName.write('王磊');
  const { leads } = await loadRecordSources();
  const customer_id = leads.find(({ owner_user_id }) => owner_user_id === people.liNa)!.id;
  const entry = new FollowupEntry(customer_id, '');
  entry.edit({ note: '打过电话' });
  await entry.handleSubmit();
  const theirs = { created_by: '王磊', created_by_id: people.chenGang };
  await saveCachedFollowup({ id: 'theirs', customer_id, content: '同名的', ...theirs });
  await saveCachedFollowup({ id: 'older', customer_id, content: '只有名字', created_by: '王磊' });
  // Stored without an author by an even older version.
  await saveCachedFollowup({ id: 'oldest', customer_id, content: '没有名字' });
  const sources = await loadRecordSources();
  const foundAs = (name: string) => {
    const mine = shownPeople({ scope: 'self' }, { isNetwork: true, id: people.wangLei, name });
    const contents = found(sources, {}, mine).map(({ content }) => content);
    return contents
      .filter((content) => ['打过电话', '同名的', '只有名字', '没有名字'].includes(content))
      .sort();
  };
  expect(foundAs('王磊')).toEqual(['只有名字', '打过电话', '没有名字']);
  expect(foundAs('王小磊')).toEqual(['打过电话', '没有名字']);
});

it('keeps cached leads while the backend is down, and assigns pending ones to the user', async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, people.wangLei);
  const { leads } = await loadRecordSources();
  await company.offline();
  await addLocalOutcallCustomer({ name: '新' });
  const [waiting] = await getPendingLeadCreateViews();
  const others = leads.find(({ owner_user_id }) => owner_user_id !== people.wangLei);
  await saveCachedFollowup({ id: 'theirs', customer_id: others!.id, created_by: '李娜' });
  await saveCachedFollowup({ id: 'mine', customer_id: waiting!.id });
  const sources = await loadRecordSources();
  expect(sources.records.filter(({ lead }) => lead)).toHaveLength(2);
  const mine = shownPeople({ scope: 'self' }, { isNetwork: true, id: people.wangLei });
  expect(found(sources, {}, mine)).toMatchObject([{ leadName: '新' }]);
  await company.online();
});
