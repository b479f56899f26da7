import { people } from '~server/company/seed/people';
import { expect, it, vi } from 'vitest';

import { readSpreadsheet } from '@/core/exchange/spreadsheet';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { readBytes } from '@/platform/fileSystem';
import { keyValue } from '@/platform/keyValue';
import { shareSheet } from '@/platform/share/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import { clearNetLeadsCache } from '@/records/base/answers/networkListCache';
import {
  addLocalOutcallCustomer,
  readLead,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from '@/records/leads';

import { LeadList } from '../list/LeadList';
import { LeadStatistics } from './LeadStatistics';

const company = await companyForTests();
const LEADS = 'GET /api/v1/leads';
const LONG_AGO = { rangeKey: 'custom', customStart: '2001-01-01', customEnd: '2001-01-02' } as const;

async function sharedSheets() {
  const sheets = await readSpreadsheet(await readBytes(shareSheet.shared.at(-1)!.uri));
  return sheets.map(({ rows }) => rows.map((row) => row.map(({ value }) => value)));
}

it('shows the latest count, and exports figures with the date range they belong to', async () => {
  await signInOnPhone(company, people.wangLei);
  const statistics = new LeadStatistics();
  await statistics.recount();
  clearNetLeadsCache();
  const release = company.faults.hold(LEADS);
  const slow = statistics.recount({ rangeKey: 'year' });
  await statistics.handleExport();
  const [overview, salespeople] = await sharedSheets();
  expect(overview![0]).toContain('统计范围：全部（跟进仅含本机记录）');
  expect(salespeople![1]).toEqual(['王磊', 14, 5, 5, 0, 0, 0, '36%']);

  company.faults.clear();
  clearNetLeadsCache();
  await statistics.recount(LONG_AGO);
  release();
  await slow;
  expect(statistics.current()).toMatchObject({
    counted: { stats: { total: 0 }, label: '2001-01-01 ~ 2001-01-02' },
  });
});

it('counts only a completely cached list while the backend is down, and exports nothing', async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, people.liNa);
  await addLocalOutcallCustomer({ name: '新线索' });
  const [{ id }] = (await company.as(people.liNa).get('/api/v1/leads')).data.list;
  await readLead(id);
  company.faults.refuse(LEADS);
  await addLocalOutcallCustomer({ name: '待上传' });
  const statistics = new LeadStatistics();
  void statistics.recount();
  await statistics.handleExport();
  expect(statistics.current()).toMatchObject({ counted: null, isLoading: false });
  expect(shownAlerts.at(-1)?.title).toBe('导出失败');

  company.faults.clear();
  await statistics.recount(LONG_AGO);
  clearNetLeadsCache();
  company.faults.refuse(LEADS);
  await statistics.recount({ rangeKey: 'all' });
  expect(statistics.current().counted).toMatchObject({ isWhole: false });
  expect(statistics.current().counted!.stats.total).toBeGreaterThan(3);
  await statistics.handleExport();
  expect([shownAlerts.length, shareSheet.shared]).toEqual([2, []]);
});

it('exports no lead figures without the permission to export leads', async () => {
  await signInOnPhone(company, people.liNa);
  const statistics = new LeadStatistics();
  await statistics.recount();
  await statistics.handleExport();
  expect(shownAlerts.at(-1)).toMatchObject({ title: '无法导出', message: '该账号没有导出权限' });
  expect(shareSheet.shared).toEqual([]);
});

it('logs the number of exported rows, even for a report without leads', async () => {
  await setAppMode('offline');
  // Keeps the record of the export on the phone.
  company.faults.refuse('POST');
  const statistics = new LeadStatistics();
  await statistics.recount();
  await statistics.handleExport();
  expect(decodeURI(shareSheet.shared[0]!.uri)).toMatch(/线索客户统计报表_\d{8}\.xlsx$/);
  await eventually(async () =>
    expect(await keyValue.get('data_exit_audit_queue_v1')).toContain('"count":19'),
  );
});

it('a change made in a list opened from the statistics also reaches the original lead list', async () => {
  await setAppMode('offline');
  await saveLocalOutcallCustomers([
    { id: 'a', name: '甲', customer_status: '有意向' },
    { id: 'b', name: '乙' },
  ]);
  const [beneath, second] = [new LeadList(), new LeadList()];
  await beneath.handleFocus();
  await new LeadStatistics().drillDown({ status: '有意向' }, () => {});
  await second.handleFocus();
  expect(second.current().matches).toHaveLength(1);
  await updateLocalOutcallCustomer('a', { name: '新名' });
  await second.handleFocus();
  await beneath.handleFocus();
  expect(beneath.find('a')?.name).toBe('新名');
});
