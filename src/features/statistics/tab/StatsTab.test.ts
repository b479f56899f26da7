import { groups, people } from '~server/company/seed/people';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { flushDataExitAudit } from '@/core/exchange/dataExitAudit';
import { readSpreadsheet, recordsOf, titlesOf } from '@/core/exchange/spreadsheet';
import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { handOverFilter } from '@/features/customers';
import { CustomerList } from '@/features/customers/list/CustomerList';
import { clipboard } from '@/platform/clipboard/index.node';
import { readBytes } from '@/platform/fileSystem';
import { keyValue } from '@/platform/keyValue';
import { shareSheet } from '@/platform/share/index.node';
import * as customerStore from '@/records/customers';
import {
  addLocalCustomer,
  addLocalVisit,
  getLocalCustomers,
  readSavedFilter,
  saveLocalCustomers,
  saveLocalVisits,
} from '@/records/customers';
import * as leadStore from '@/records/leads';
import { getFloatingFilterConfig } from '@/records/people/button/config';
import { type CreatorFilter, normalizeFilter, writeCreatorFilter } from '@/records/people/filter';
import { addLocalReminder } from '@/records/reminders';
import { type DialogRequest, registerDialogListener } from '@/ui/dialogs';

import { statusTotal } from '../counting/statusStats';
import { StatsTab } from './StatsTab';
import { at, onThursday, openedTab, visit } from './testing';
import { VisitActions } from './visits/VisitActions';

const company = await companyForTests({ seed: true });

let dialogs: DialogRequest[] = [];
const lastDialog = () => `${dialogs.at(-1)?.title}: ${dialogs.at(-1)?.message}`;
const visited = (tab: StatsTab) => tab.current().groups.map(({ shop_sign_name }) => shop_sign_name);
const placed = (tab: StatsTab) =>
  Object.values(tab.current().regions).reduce((sum, { count }) => sum + count, 0);
const sharedSheet = async () => (await readSpreadsheet(await readBytes(shareSheet.shared.at(-1)!.uri)))[0]!;

beforeEach(() => {
  dialogs = [];
  registerDialogListener((dialog) => void dialogs.push(dialog));
});
afterEach(async () => {
  vi.useRealTimers();
  await Promise.all([flushDataExitAudit(), readSavedFilter()]);
});

describe('offline', () => {
  beforeEach(async () => {
    onThursday();
    await setAppMode('offline');
    await saveLocalCustomers([
      {
        id: 'local_1',
        shop_sign_name: '=1+1',
        status: '有意向',
        route: '喀什市',
        created_by: '王磊',
        remark: '老客户',
        pricing_mode: 'tou',
        peak_price: '0.5',
        createdAt: at(2),
      },
      {
        id: 'local_2',
        shop_sign_name: '乙店',
        status: '我方已签约',
        address: '人民路',
        created_by: ' 李娜 ',
        createdAt: at(1),
      },
    ]);
    await saveLocalVisits([visit('local_1', at(17), { created_by: '王磊' })]);
  });

  it('reloads the leads for another period only after a lead was written', async () => {
    const { tab } = await openedTab();
    const reads = vi.spyOn(leadStore, 'readLeadList');
    await tab.chooseStatusPeriod('year');
    expect(reads).not.toHaveBeenCalled();
    await leadStore.addLocalOutcallCustomer({ name: '线索', status: '有意向' });
    await tab.chooseStatusPeriod('all');
    expect([reads.mock.calls.length, tab.current().statusStats.interested]).toEqual([1, 2]);
    reads.mockRestore();
  });

  it('counts customers before they are decrypted, then shows their phone numbers', async () => {
    const many = Array.from({ length: 150 }, (_, index) => ({
      id: `local_${index}`,
      status: '有意向',
      phone: '139',
    }));
    await saveLocalCustomers(many);
    resetMemoryCaches();
    const tab = new StatsTab();
    // The customers are only decrypted once they are counted.
    const { readCustomerList } = customerStore;
    vi.spyOn(customerStore, 'readCustomerList').mockImplementationOnce(async (...wanted) => {
      await eventually(() => expect(tab.current().statusStats.interested).toBe(1));
      return readCustomerList(...wanted);
    });
    await tab.handleFocus();
    expect(tab.current().groups).toMatchObject([{ visits: [{ phone: '139' }] }]);
  });

  it("shows a visit added meanwhile, and never shares yesterday's figures as today's", async () => {
    const { tab, copied } = await openedTab();
    await addLocalVisit('local_2', { visitDate: todayKey(), visitType: '电话拜访' });
    await tab.handleFocus();
    expect(visited(tab)).toEqual(['乙店', '=1+1']);
    vi.setSystemTime(at(18));
    expect(await copied()).toContain('今日 2026年12月18日 星期五\n\n总拜访客户：0个');
  });

  it('switches to the new day after midnight, and reloads nothing before', async () => {
    const { tab } = await openedTab();
    const before = tab.current();
    await tab.reloadOnNewDay();
    expect(tab.current()).toBe(before);
    vi.setSystemTime(at(18));
    await tab.reloadOnNewDay();
    expect(visited(tab)).toEqual([]);
  });

  it('counts a reminder that was added meanwhile', async () => {
    const { tab } = await openedTab();
    const appointment = { appointment_date: todayKey(), appointment_time: '15:00', content: '回访' };
    await addLocalReminder({
      ...appointment,
      reminder_time: `${todayKey()} 15:00`,
      status: 'pending',
      effective_status: 'active',
      calendar_sync_status: 'not_synced',
    });
    await tab.handleFocus();
    expect(tab.current().remindersToday).toBe(1);
  });

  it('starts with the stored choice of people, and ignores it under another scope', async () => {
    await writeCreatorFilter(normalizeFilter({ scope: 'team', selectedCreators: ['李娜'] }));
    const { tab, copied } = await openedTab();
    expect(await copied()).toMatch(/^人员：李娜\n工作统计\n/);
    await keyValue.set('@custom_share_text', '@统计周期见了@拜访客户数客户');
    expect(await copied()).toBe('今日见了0个客户');
    expect([visited(tab), placed(tab)]).toEqual([[], 1]);
    await writeCreatorFilter(normalizeFilter({ scope: 'self', selectedCreators: ['李娜'] }));
    await tab.handleFocus();
    expect([visited(tab), placed(tab)]).toEqual([['=1+1'], 2]);
  });

  it('opening a figure replaces the filters that the customer list had', async () => {
    const list = new CustomerList();
    await list.handleFocus();
    await list.applyFilter({ status: '有意向', keyword: '1' });
    await handOverFilter({ filter_status: '无意向' });
    await handOverFilter({ filter_region: '未知区域' });
    await list.handleFocus();
    expect(list.matchingIds()).toEqual(['local_2']);
  });

  it('copies and deletes a visit', async () => {
    const { tab } = await openedTab();
    const actions = new VisitActions(() => void tab.loadVisits());
    const [row] = tab.current().groups[0]!.visits;
    actions.handleVisitLongPress(row);
    await actions.handleCopyVisitInfo();
    expect(clipboard.text).toBe('客户: =1+1\n联系人: \n电话: \n地址: ');
    actions.handleVisitLongPress(row);
    await actions.handleDeleteVisit();
    expect([actions.current().chosen, (await tab.figures()).groups]).toEqual([null, []]);
  });

  it.each([
    [
      'all',
      '全部客户',
      '现场拜访次数',
      2,
      {
        门头名称: '=1+1',
        备注: '老客户',
        计价方式: '峰平谷分时电价',
        '峰价(元)': 0.5,
        创建时间: '2026-12-02 07:30',
        客户ID: 'local_1',
      },
    ],
    ['interested', '有意向客户', '计价方式', 1, { 序号: 1, 备注: '老客户' }],
    ['signed', '已签约客户', '下次跟进日期', 1, { 序号: 1, 门头名称: '乙店' }],
    [
      'visits',
      '拜访记录',
      '地址',
      1,
      { 现场拜访次数: 1, 电话拜访次数: 0, 最后拜访时间: '2026-12-17 07:30', 客户状态: '有意向' },
    ],
    ['other', '导出数据', '经营类型', 2, { 客户状态: '有意向' }],
  ])('exports %s', async (kind, title, foreign, rows, first) => {
    await (await openedTab()).sending.handleExport(kind);
    const sheet = await sharedSheet();
    expect(shareSheet.shared[0]?.uri).toContain(`${title}_2026-12-17.xlsx`);
    expect(titlesOf(sheet)).not.toContain(foreign);
    const values = Object.entries(recordsOf(sheet)[0]!).map(([header, cell]) => [header, cell?.value]);
    expect(Object.fromEntries(values)).toMatchObject(first);
    expect(lastDialog()).toBe(`导出成功: 已导出 ${rows} 条数据`);
  });

  it('says when there is nothing to export', async () => {
    await saveLocalCustomers([]);
    await (await openedTab()).sending.handleExport('all');
    expect([lastDialog(), shareSheet.shared]).toEqual(['提示: 没有数据可导出', []]);
  });
});

describe('with the backend', () => {
  const CUSTOMERS = /\/customers(\?|$)/;
  const recordVisit = async (phone: string, shop_sign_name: string) => {
    await signInOnPhone(company, phone);
    const { id } = await addLocalCustomer({ shop_sign_name, route: '喀什市' });
    await addLocalVisit(id, { visitType: '实地拜访', content: '已报价' });
  };

  it('counts the same customers as the list when no scope is chosen, under any maximum scope', async () => {
    await signInOnPhone(company, people.kashgarAdmin);
    const { tab } = await openedTab();
    const list = new CustomerList();
    const totals = [];
    for (const cap of ['team', 'self'] as const) {
      company.setSetting('floating_filter_scope', cap);
      await getFloatingFilterConfig(true);
      await Promise.all([tab.handleFocus(), list.handleFocus()]);
      expect(placed(tab)).toBe(list.current().total);
      totals.push(placed(tab));
    }
    company.setSetting('floating_filter_scope', 'all');
    expect(totals[0]).toBeLessThan(totals[1]!);
  });

  it("shows colleagues' new records on return, and keeps its figures on a bad connection", async () => {
    await signInOnPhone(company, people.admin);
    const { tab } = await openedTab();
    const colleague = company.as(people.wangLei);
    const { data } = await colleague.post('/api/v1/customers', {
      shopSignName: '同事的店',
      region: '喀什市',
    });
    await colleague.post('/api/v1/customer-timeline', { customer_id: data.id, type: '实地拜访' });
    const before = tab.current();
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 6 * 60_000 });
    company.faults.refuse(/timeline/);
    await tab.handleFocus();
    // With a bad connection the figures stay and can be shared.
    expect(tab.current()).toEqual(before);
    company.faults.clear();
    await tab.handleFocus();
    expect(visited(tab)).toContain('同事的店');
  });

  it("shows why a visit can't be deleted, and keeps it selected", async () => {
    await recordVisit(people.wangLei, '王磊的店');
    const { tab } = await openedTab();
    const [row] = tab.current().groups[0]!.visits;
    const actions = new VisitActions(() => expect.unreachable());
    actions.handleVisitLongPress(row);
    company.faults.answer(/DELETE/, 403, { code: 403, message: '没有权限' }, 1);
    await actions.handleDeleteVisit();
    expect([actions.current().chosen, lastDialog()]).toEqual([row, '删除失败: 没有权限']);
  });

  it('counts the same customers as the list for a picked colleague and for a scope', async () => {
    await recordVisit(people.wangLei, '王磊的店');
    await recordVisit(people.admin, '管理员的店');
    const { tab } = await openedTab();
    const list = new CustomerList();
    await list.handleFocus();
    for (const [choice, own, other] of [
      [{ scope: 'team', selectedCreators: [people.wangLei] }, '王磊的店', '管理员的店'],
      [{ scope: 'self' }, '管理员的店', '王磊的店'],
    ] as const) {
      await Promise.all([
        tab.choosePeople(normalizeFilter(choice)),
        list.choosePeople(normalizeFilter(choice)),
      ]);
      expect(visited(tab)).toContain(own);
      expect(visited(tab)).not.toContain(other);
      expect(placed(tab)).toBe(list.current().total);
    }
  });

  it('shares only the visits of the selected people, and says whose they are', async () => {
    await signInOnPhone(company, people.liNa);
    const { id } = await addLocalCustomer({ shop_sign_name: '两人的店' });
    await addLocalVisit(id, { visitType: '电话拜访', content: '李娜打的' });
    await signInOnPhone(company, people.wangLei);
    await addLocalVisit(id, { visitType: '实地拜访', content: '王磊去的' });
    const both = '实地1次，电话1次';
    for (const [phone, own, note] of [
      [people.wangLei, '实地拜访', '王磊去的'],
      [people.liNa, '电话拜访', '李娜打的'],
    ] as const) {
      await signInOnPhone(company, phone);
      const { tab, copied } = await openedTab();
      const shared = async (choice: Partial<CreatorFilter>) => {
        await tab.choosePeople(normalizeFilter(choice));
        const text = await copied();
        const told = /两人的店(?:\n(?: {3}.*|备注.*))*/.exec(text)![0];
        return [/^人员：(.*)\n/.exec(text)?.[1], /(?:拜访: |备注：)(.*)/.exec(told)![1]];
      };
      expect(await shared({ scope: 'self' })).toEqual([undefined, own]);
      expect(await shared({ scope: 'group' })).toEqual(['城区组', both]);
      expect(await shared({ scope: 'group_view', selectedGroupIds: [groups.city] })).toEqual([
        '城区组',
        both,
      ]);
      expect(await shared({ scope: 'team', selectedCreators: [phone] })).toEqual([undefined, own]);
      expect(await shared({ scope: 'all' })).toEqual(['全部人员', both]);
      await keyValue.set('@share_settings', JSON.stringify({ compactMode: true }));
      expect(await shared({ scope: 'self' })).toEqual([undefined, note]);
      await keyValue.remove('@share_settings');
    }
  });

  it('without network, shows cached counts and exports nothing, then catches up', async () => {
    await signInOnPhone(company, people.admin);
    const { tab, sending } = await openedTab();
    await tab.chooseStatusPeriod('all');
    const total = statusTotal(tab.current().statusStats);
    expect(total).toBeGreaterThan(0);
    company.faults.refuse(CUSTOMERS);
    await tab.refresh();
    expect([statusTotal(tab.current().statusStats), tab.current().isWhole]).toEqual([total, false]);
    await sending.handleExport('all');
    expect([lastDialog(), shareSheet.shared]).toEqual(['导出失败: 客户列表加载失败，请检查网络', []]);

    company.faults.clear();
    await sending.handleExport('all');
    expect(lastDialog()).toBe(`导出成功: 已导出 ${(await getLocalCustomers()).length} 条数据`);
    await flushDataExitAudit();
    expect(JSON.stringify(company.db.all('SELECT * FROM data_exits'))).toContain('visit_stats_export');
  });

  it("never shows a day as without visits when the visits can't be read", async () => {
    await signInOnPhone(company, people.admin);
    const { id } = await addLocalCustomer({ shop_sign_name: '今天的店' });
    await addLocalVisit(id, { visitType: '实地拜访' });
    company.faults.refuse(/timeline/);
    const { tab, sending, copied } = await openedTab();
    expect([tab.current().isWhole, await copied()]).toEqual([false, '']);
    expect(tab.current()).toMatchObject({ hasStatuses: false, hasVisits: false });

    company.faults.clear();
    expect(await copied()).toContain('今天的店');
    expect(tab.current().isWhole).toBe(true);

    const { remindersToday } = tab.current();
    expect(remindersToday).toBeGreaterThan(0);
    company.faults.refuse(/timeline|reminders/);
    await tab.refresh();
    expect(visited(tab)).toContain('今天的店');
    expect(tab.current().remindersToday).toBe(remindersToday);
    await sending.exportAsImage();
    expect([tab.current().isWhole, lastDialog()]).toEqual([false, '导出失败: 客户列表加载失败，请检查网络']);
  });

  it('allows exports only when account and backend permit them, and always offline', async () => {
    await signInOnPhone(company, people.liNa);
    const { tab, sending } = await openedTab();
    await sending.exportAsImage();
    expect(lastDialog()).toContain('这个账号没开通导出权限');
    company.faults.refuse(/settings/);
    await sending.handleExport('all');
    expect(lastDialog()).toBe('无导出权限: 权限校验失败，请检查网络');
    company.faults.clear();
    company.setSetting('visit_stats_export', false);
    await tab.handleFocus();
    await sending.handleExport('all');
    expect([dialogs.at(-1)?.title, tab.current().isExportOff, shareSheet.shared]).toEqual([
      '导出已关闭',
      true,
      [],
    ]);

    await setAppMode('offline');
    await addLocalCustomer({ shop_sign_name: '本机的店' });
    await writeCreatorFilter(normalizeFilter({ scope: 'group' }));
    await tab.handleFocus();
    await sending.handleExport('all');
    expect(tab.current()).toMatchObject({ isNetwork: false, isExportOff: false });
    expect(lastDialog()).toBe('导出成功: 已导出 1 条数据');
  });
});
