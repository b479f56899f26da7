import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { DAY_MS } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { currentUser } from '@/core/session/signedIn';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import { NET_LIST_CACHE_TTL_MS } from '@/records/base/answers/networkListCache';
import type { Lead } from '@/records/base/leadTypes';
import { addLocalCustomer, getLocalCustomers, saveLocalCustomers } from '@/records/customers';
import {
  deleteLeadFollowup,
  flushPendingLeadOps,
  getAllCachedFollowups,
  readLead,
  readLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from '@/records/leads';
import { emptyFilter, normalizeFilter, writeCreatorFilter } from '@/records/people/filter';
import { onDataOutdated } from '@/records/upkeep/autoCustomerSync';

import { formOf, type LeadForm } from '../form/leadForm';
import { storeInitialFilter } from '../rules/handOff';
import { LeadBatch } from './batch/LeadBatch';
import { handleConvertToFormal } from './cards/leadActions';
import type { LeadListState } from './LeadList';
import { quickChanges } from './quickChanges';
import { saveLead } from './saveLead';
import { agree, lastAlert, listWith, named, namesIn } from './testing';

const company = await companyForTests();
const SALESMAN = '13900000006';
const MARKER = 'outcall_migrated_tag_status_v1';
const LEADS = /\/leads/;
const isPut = ({ method }: { method: string }) => method === 'PUT';
const typed = (lead: Lead | null, changes: Partial<LeadForm>) => ({
  form: { ...formOf(lead), ...changes },
  baseline: formOf(lead),
});
const agreed = (writing: Promise<boolean>) => {
  agree();
  return writing;
};
const later = (ms: number) => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + ms });
  onTestFinished(() => void vi.useRealTimers());
};
const recorded = async () => (await getAllCachedFollowups()).map(({ content }) => content);

describe('in the offline edition', () => {
  beforeEach(() => setAppMode('offline'));

  it("applies a handed-over filter once, without a power station that the region doesn't have", async () => {
    await storeInitialFilter({ region: '喀什市', power: '乙所', overdue: true, entry: '' });
    const overdue = { next_contact_time: '2020-01-01' };
    const list = await listWith(
      { name: '甲', region: '喀什市', power_station: '甲所', ...overdue },
      { name: '乙', region: '喀什地区喀什市', power_station: '乙所', ...overdue },
      { name: '丙', region: '喀什市' },
    );
    expect(namesIn(list)).toEqual(['甲']);
    expect([...storedEntries.keys()].filter((key) => key.startsWith('outcall_filter'))).toEqual([]);
  });

  it('reloads on return only after a change or on a new day', async () => {
    const list = await listWith({ name: '甲' });
    const { leads } = list.current();
    await list.handleFocus();
    expect(list.current().leads).toBe(leads);
    await updateLocalOutcallCustomer(leads[0]!.id, { name: '乙' });
    await list.handleFocus();
    expect(namesIn(list)).toEqual(['乙']);

    const before = list.current().leads;
    later(DAY_MS);
    await list.loadChanges();
    expect(list.current().leads).not.toBe(before);
  });

  it('no longer shows a follow-up that was deleted on the lead’s own screens', async () => {
    const list = await listWith({ name: '甲' });
    const lead = named(list, '甲');
    await quickChanges(list, lead).note('写错了');
    await list.refresh();
    await deleteLeadFollowup((await getAllCachedFollowups())[0]!, lead.id);
    await list.handleFocus();
    await eventually(() => expect(list.current().summary.leadLastFollowups.size).toBe(0));
  });

  it('moves statuses that were stored as tags to the status field', async () => {
    const list = await listWith(
      { name: '甲', follow_up_tag: '["重点跟进","有意向"]' },
      { name: '乙', follow_up_tag: '无意向', customer_status: '跟进中' },
    );
    await eventually(() =>
      expect(named(list, '甲')).toMatchObject({ follow_up_tag: '["重点跟进"]', customer_status: '有意向' }),
    );
    expect(named(list, '乙')).toMatchObject({ follow_up_tag: '[]', customer_status: '跟进中' });
    expect(storedEntries.get(MARKER)).toBe('1');
  });

  it('goes back one page when the only lead on the last page is deleted', async () => {
    const list = await listWith(...Array.from({ length: 21 }, (_, at) => ({ name: `线索${at}` })));
    list.goTo(2);
    new LeadBatch(list).handleDeleteLead(list.current().rows[0]!);
    agree();
    await eventually(() => expect(lastAlert()).toMatch(/^已删除/));
    expect(list.current()).toMatchObject({ page: 1, pages: 1, rows: { length: 20 } });
  });

  it("keeps a quick edit even if its history entry can't be stored", async () => {
    const list = await listWith({ name: '甲' }, { name: '乙' });
    const other = named(list, '乙');
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'outcall_followups_cache';
    await quickChanges(list, named(list, '甲')).note('再联系');
    expect(named(list, '甲').last_note).toBe('再联系');
    expect(named(list, '乙')).toBe(other);
    expect(shownAlerts).toEqual([]);
  });

  it('logs a form edit only if a status or the tags have changed', async () => {
    const list = await listWith({ name: '甲', customer_status: '待跟进' });
    const lead = named(list, '甲');
    await saveLead(list, lead, typed(lead, { phone: '0998-2822222' }));
    await saveLead(list, lead, typed(lead, { customer_status: '有意向', tags: ['重点跟进'] }));
    expect(await recorded()).toEqual(['客户状态: 待跟进 → 有意向；跟进标签: (空) → 重点跟进']);
    expect(await saveLead(list, null, typed(null, { name: ' ' }))).toBe(false);
  });

  it('a batch edit asks first, then changes the selected leads, or all matches if none is selected', async () => {
    const list = await listWith({ name: '甲一' }, { name: '甲二' }, { name: '乙' });
    const batch = new LeadBatch(list);
    list.applyFilter({ keyword: '甲' });
    await batch.handleBatchEditLeads('customer_status', '城东供电所');
    expect(lastAlert()).toBe('提示 / 请选择字段并输入值');
    const inEast = async () =>
      (await readLocalOutcallCustomers())
        .filter((lead) => lead.power_station === '城东')
        .map(({ name }) => name);
    const refused = batch.handleBatchEditLeads('power_station', '城东');
    expect(lastAlert()).toBe('批量编辑 / 将修改 2 条线索的「供电所」，无法撤销。');
    shownAlerts.at(-1)!.buttons![0]!.onPress!();
    expect([await refused, await inEast()]).toEqual([false, []]);

    batch.toggle(named(list, '乙'));
    expect(await agreed(batch.handleBatchEditLeads('power_station', ' 城东 '))).toBe(true);
    expect(lastAlert()).toBe('批量编辑成功 / 已更新 1 条记录');
    expect(await inEast()).toEqual(['乙']);
    await agreed(batch.handleBatchEditLeads('power_station', '城东'));
    expect(await inEast()).toHaveLength(3);
  });
});

describe('in the network edition', () => {
  beforeEach(async () => {
    company.db.run('DELETE FROM leads');
    await signInOnPhone(company, SALESMAN);
    await currentUser.write({ id: SALESMAN });
  });

  it("doesn't reorder touched leads until a page is opened", async () => {
    const list = await listWith({ name: '甲' }, { name: '乙' }, { name: '丙' });
    onTestFinished(onDataOutdated(list.loadChanges));
    const shown = () => list.current().matches.map(({ name }) => name);
    const [first, second, last] = shown();
    const later = () => company.clock.advance(60_000);
    list.noteTouch();
    later();
    await company.as(SALESMAN).post('/api/v1/leads', { name: '新' });
    later();
    await quickChanges(list, named(list, last!)).customerStatus('有意向');
    await eventually(() => expect(shown()).toEqual(['新', first, second, last]));
    expect(named(list, last!).customer_status).toBe('有意向');
    list.goTo(1);
    expect(shown()).toEqual([last, '新', first, second]);

    // The rows haven't been touched since they were shown, so the backend's answer may reorder them.
    later();
    await company.as(SALESMAN).put(`/api/v1/leads/${named(list, second!).id}`, { phone: '139' });
    const release = company.faults.hold('GET /api/v1/leads');
    await list.refresh();
    expect(shown()).toEqual([last, '新', first, second]);
    release();
    await eventually(() => expect(shown()).toEqual([second, last, '新', first]));
  });

  it("shows colleagues' new leads on a later return, without a loading state", async () => {
    const list = await listWith({ name: '甲' }, { name: '乙' });
    list.applyFilter({ keyword: '甲' });
    await company.as(SALESMAN).post('/api/v1/leads', { name: '甲二' });
    await list.handleFocus();
    expect(namesIn(list)).toEqual(['甲']);

    later(NET_LIST_CACHE_TTL_MS + 1);
    const states: LeadListState[] = [];
    onTestFinished(list.subscribe(() => states.push(list.current())));
    company.faults.delay('GET /api/v1/leads', SCREEN_TIMEOUT_MS + 200, 1);
    await list.handleFocus();
    expect(namesIn(list)).toEqual(['甲', '甲二']);
    expect(states.filter(({ isWhole, isLoading }) => isLoading || !isWhole)).toEqual([]);
  });

  it('reloads if the backend recovers while a load is failing', async () => {
    const list = await listWith({ name: '甲' });
    company.faults.answer(LEADS, 502, {}, 1);
    const release = company.faults.hold(LEADS);
    const loading = list.refresh();
    const hearing = list.loadChanges();
    release();
    await Promise.all([loading, hearing]);
    expect(list.current()).toMatchObject({ isWhole: true, leads: [{ name: '甲' }] });
  });

  it('saves only the fields changed in the form', async () => {
    const list = await listWith({ name: '甲', phone: '138', usage_monthly_kwh: 50_000, fixed_price: '0.3' });
    const lead = named(list, '甲');
    const usage = { usageMonthlyKwh: 90_000, usagePeriod: '月', electricityUsage: '6-10万度电' };
    const theirs = { ...usage, customerStatus: '有意向', followUpTag: '["已报价"]' };
    await company.as(SALESMAN).put(`/api/v1/leads/${lead.id}`, theirs);
    await saveLead(list, lead, typed(lead, { phone: '139', price_mode: '峰平谷' }));
    const { data } = await company.as(SALESMAN).get(`/api/v1/leads/${lead.id}`);
    expect(data).toMatchObject({ ...theirs, contactPhone: '139', priceMode: '峰平谷', fixedPrice: '0.3' });
    expect(await recorded()).toEqual([]);

    company.faults.refuse(/PUT .*leads/);
    await saveLead(list, lead, typed(lead, {}));
    expect(lastAlert()).toBe('成功 / 已保存修改');
  });

  it.each([
    ['the form', 'that the app has read'],
    ['the tag sheet', 'that the app has read'],
    ['the tag sheet', "that the app hasn't read"],
    ['the tag sheet', "that the app can't read for a moment"],
  ])("%s keeps a colleague's tag changes %s", async (editor, changes) => {
    const list = await listWith({ name: '甲', follow_up_tag: '["已报价","待报价"]' });
    const lead = named(list, '甲');
    const theirs = { followUpTag: '["已报价","重点跟进"]' };
    await company.as(SALESMAN).put(`/api/v1/leads/${lead.id}`, theirs);
    if (changes === 'that the app has read') await readLead(lead.id);
    if (changes.endsWith('moment')) company.faults.refuse(LEADS);
    const tags = ['待报价', '已加微信'];
    if (editor === 'the form') await saveLead(list, lead, typed(lead, { tags }));
    else await quickChanges(list, lead).tags(tags);
    company.faults.clear();
    await flushPendingLeadOps();
    const { data } = await company.as(SALESMAN).get(`/api/v1/leads/${lead.id}`);
    expect(data.followUpTag).toBe('["重点跟进","已加微信"]');
    await list.handleFocus();
    expect(named(list, '甲').follow_up_tag).toBe('["重点跟进","已加微信"]');
  });

  it('keeps the list offline, including a new lead, and uploads each change once', async () => {
    const list = await listWith({ name: '甲' });
    list.choosePeople(normalizeFilter({ scope: 'group' }));
    company.faults.refuse(LEADS);
    await quickChanges(list, named(list, '甲')).tags(['已报价']);
    await saveLead(list, null, typed(null, { name: '乙' }));
    await list.refresh();
    expect(namesIn(list)).toEqual(['乙', '甲']);
    expect(list.current().isWhole).toBe(false);
    const { id } = named(list, '甲');
    expect(await readLead(id)).toMatchObject({
      isReached: false,
      lead: { follow_up_tag: '["已报价"]' },
    });

    const batch = new LeadBatch(list);
    batch.toggle(named(list, '乙'));
    company.faults.clear();
    await flushPendingLeadOps();
    await list.handleFocus();
    expect(namesIn(list)).toEqual(['乙', '甲']);
    expect(named(list, '甲').follow_up_tag).toBe('["已报价"]');
    expect(batch.selectedLeads()).toEqual([named(list, '乙')]);
    expect(await readLead('nobody')).toEqual({ lead: null, isReached: true });
  });

  it.each([
    { refused: 1, stays: '无意向', records: ['客户状态: 无意向'] },
    { refused: 2, stays: '待跟进', records: [] },
  ])(
    'after $refused of two overlapping changes are refused, the status is $stays',
    async ({ refused, stays, records }) => {
      const list = await listWith({ name: '甲' });
      company.faults.answer(isPut, 403, { code: 403 }, refused);
      const change = quickChanges(list, named(list, '甲'));
      await Promise.all([change.customerStatus('有意向'), change.customerStatus('无意向')]);
      expect(named(list, '甲').customer_status).toBe(stays);
      expect(lastAlert()).toBe('保存失败 / 已恢复原来的值，请检查网络后重试');
      expect(await recorded()).toEqual(records);
      expect(list.current().savingLeadIds.size).toBe(0);
    },
  );

  it('applies a people filter that was changed on another screen', async () => {
    const list = await listWith({ name: '甲' });
    list.choosePeople(normalizeFilter({ scope: 'team', selectedCreators: ['somebody else'] }));
    expect(namesIn(list)).toEqual([]);
    await writeCreatorFilter(emptyFilter());
    await list.handleFocus();
    expect(namesIn(list)).toEqual(['甲']);
  });

  it("a reload doesn't undo a change that is still being saved", async () => {
    const list = await listWith({ name: '甲' });
    const release = company.faults.hold(isPut);
    const saving = quickChanges(list, named(list, '甲')).entryStatus('已入市');
    await list.refresh();
    expect(named(list, '甲').entry_status).toBe('已入市');
    release();
    await saving;
  });

  it('finishes the tag migration only after all leads were loaded', async () => {
    await storeInitialFilter({ status: '无意向' });
    const list = await listWith({ name: '甲', follow_up_tag: '["有意向"]' });
    expect(list.current().leads).toEqual([]);
    list.resetFilters();
    await eventually(() => expect(named(list, '甲').customer_status).toBe('有意向'));
  });

  it('shows why a lead could not be deleted', async () => {
    const list = await listWith({ name: '甲' });
    company.faults.answer(/DELETE/, 403, { code: 403, msg: '没有权限' }, 1);
    new LeadBatch(list).handleDeleteLead(named(list, '甲'));
    agree();
    await eventually(() => expect(lastAlert()).toBe('删除失败 / 没有权限'));
  });

  it('reports how many leads a failed batch edit has changed', async () => {
    const list = await listWith({ name: '甲' }, { name: '乙' });
    company.faults.answer(new RegExp(list.current().matches[1]!.id), 403, { code: 403 });
    expect(await agreed(new LeadBatch(list).handleBatchEditLeads('region', '和田'))).toBe(false);
    expect(lastAlert()).toBe('批量编辑失败 / 已更新 1 条记录');
  });

  it('offers to convert a lead again only if its customer is known to be deleted', async () => {
    await addLocalCustomer({ shop_sign_name: '甲的正式客户' });
    const { id } = (await getLocalCustomers()).find(
      ({ shop_sign_name }) => shop_sign_name === '甲的正式客户',
    )!;
    const lead = named(await listWith({ name: '甲' }), '甲');
    const opened: object[] = [];
    const convert = async (converted_to: string) => {
      await handleConvertToFormal({ ...lead, converted_to }, (params) => opened.push(params));
      agree();
    };
    await convert(id);
    await convert('gone');
    company.faults.answer(/\/customers/, 500);
    await convert('gone');
    expect(opened).toEqual([{ editId: id }, { convertFrom: lead.id }, { editId: 'gone' }]);
  });

  it("doesn't open the offline edition's customer that a restored lead refers to", async () => {
    await saveLocalCustomers([{ id: 'local_1', shop_sign_name: '甲' }]);
    const lead = { ...named(await listWith({ name: '甲' }), '甲'), converted_to: 'local_1' };
    const openForm = vi.fn();
    await handleConvertToFormal(lead, openForm);
    expect(lastAlert()).toContain('离线版');
    agree();
    expect(openForm.mock.calls).toEqual([[{ convertFrom: lead.id }]]);
  });

  it("doesn't offer to convert a lead that a colleague has already converted", async () => {
    const { data } = await company.as(people.chenGang).post('/api/v1/customers', { shopSignName: '甲' });
    const lead = named(await listWith({ name: '甲' }), '甲');
    await handleConvertToFormal({ ...lead, converted_to: data.id }, () => expect.unreachable());
    agree();
    expect(lastAlert()).toBe('已转为正式客户 / 甲已由同事转为正式客户，不在你的可见范围内。');
  });
});
