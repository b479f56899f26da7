import { people } from '~server/company/seed/people';
import { beforeEach, expect, it, vi } from 'vitest';

import { companyForTests, outsideForTests, signInOnPhone } from '@/core/testing';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import { getLocalOutcallCustomer } from '@/records/leads';

import { CompanySearch, tickedEntries } from './CompanySearch';

const company = await companyForTests();
await outsideForTests();
const SEARCH = 'POST /api/v1/company-search/search';
const lastAlert = () => shownAlerts.at(-1)?.message;

let lookup: CompanySearch;
let ids: string[];
beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, people.wangLei);
  ids = [];
  // The last name matches several companies, so the user has to choose.
  for (const name of ['喀什昆仑纺织有限公司', '叶城县核桃油脂有限公司', '昆仑']) {
    ids.push(
      (await company.as(people.wangLei).post('/api/v1/leads', { name, address: '原址', phone: '138' })).data
        .id,
    );
  }
  lookup = new CompanySearch();
  await lookup.loadLeads();
});

it('asks which company is meant if several match, and allows at most five entries', async () => {
  await lookup.lookUpName('昆仑');
  await lookup.chooseCandidate(lookup.current().choice!.candidates[1]!);
  await lookup.lookUpName('昆仑');
  lookup.closeSheets();
  company.faults.answer(SEARCH, 200, { candidates: [] }, 1);
  company.faults.answer(SEARCH, 500, { error: '坏了' }, 1);
  for (const name of ['无', '坏', '核桃', '第六']) await lookup.lookUpName(name);
  expect(lastAlert()).toBe('最多同时查询 5 条，请先移除或取消勾选');
  const { entries } = lookup.current();
  expect(entries.map(({ error }) => error).filter(Boolean)).toEqual(['未查询到结果，请确认企业名称', '坏了']);
  expect(tickedEntries(entries)).toMatchObject([{ name: '昆仑' }, { name: '核桃' }]);
});

it('fills each result into its own lead, and writes only fields that contain data', async () => {
  lookup.select(ids);
  const running = lookup.lookUpLeads();
  lookup.remove(lookup.current().entries.find(({ customerId }) => customerId === ids[1])!);
  await running;
  const sparse = { name: '某', legalRepresentative: '张三', registeredAddress: '-', contactPhone: '未找到' };
  company.faults.answer(SEARCH, 200, { candidates: [sparse] }, 1);
  await lookup.lookUpName('某');

  await lookup.fillTicked();
  await lookup.chooseLead(ids[1]!);
  expect(await getLocalOutcallCustomer(ids[1]!)).toMatchObject({
    legal_person: '张三',
    address: '原址',
    phone: '138',
  });

  company.faults.answer('PUT', 403, { code: 403 }, 1);
  await lookup.fillTicked();
  expect(lastAlert()).toBe('请稍后重试');
  await lookup.fillTicked();
  expect(lastAlert()).toContain('已更新 1 位客户');
  expect(await getLocalOutcallCustomer(ids[0]!)).toMatchObject({ phone: '0998-2550112' });
  expect(tickedEntries(lookup.current().entries)).toEqual([]);
});
