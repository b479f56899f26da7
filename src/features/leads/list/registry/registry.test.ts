import { beforeEach, expect, it } from 'vitest';

import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { offlineWithModel } from '@/features/lookup/testing';
import { setAppMode } from '@/core/session/connectionMode';
import { getLocalOutcallCustomers } from '@/records/leads';

import { lastAlert, listWith, named } from '../testing';
import { BatchLookup } from './BatchLookup';
import { LeadLookup } from './LeadLookup';
import { extractMobiles } from './phoneExtraction';

const company = await companyForTests();
const outside = await outsideForTests();
beforeEach(() => offlineWithModel());

it.each([
  ['09982822222；138-0013-8000、13900139000/13800138000', ['13800138000', '13900139000']],
  ['138 0013 8000', ['13800138000']],
  ['0998-2822222', []],
  [null, []],
])('finds in %j the mobile numbers %j', (text, numbers) => expect(extractMobiles(text)).toEqual(numbers));

it('a late lookup result for one lead never fills in another', async () => {
  const list = await listWith({ name: '昆仑' }, { name: '古城', power_station: '城东' });
  const lookup = new LeadLookup(list);
  const release = outside.faults.hold(({ body }) => !JSON.stringify(body).includes('古城'));
  lookup.handleCompanySearch(named(list, '昆仑'));
  const late = lookup.runCompanyLookup('昆仑');
  lookup.handleCompanySearch(named(list, '古城'));
  await eventually(() => expect(lookup.current().info).not.toBeNull());
  release();
  await late;
  await lookup.handleFillCompanyInfo();
  expect(named(list, '古城')).toMatchObject({ legal_person: '马燕', power_station: '城东' });
});

it('filling in the address that a lead already has keeps its position', async () => {
  const address = '新疆维吾尔自治区喀什地区喀什市解放北路31号';
  const list = await listWith({ name: '古城', address, latitude: 39.5, longitude: 76 });
  const lookup = new LeadLookup(list);
  lookup.handleCompanySearch(named(list, '古城'));
  await eventually(() => expect(lookup.current().info).toMatchObject({ registeredAddress: address }));
  await lookup.handleFillCompanyInfo();
  const [lead] = await getLocalOutcallCustomers();
  expect(lead).toMatchObject({ legal_person: '马燕', latitude: 39.5 });
});

it('a batch fill skips uncertain matches, and keeps showing the rows that failed to save', async () => {
  await setAppMode('network');
  company.db.run('DELETE FROM leads');
  await signInOnPhone(company, '13900000006');
  const list = await listWith({ name: '核桃' }, { name: '古城' }, { name: '昆仑' });
  const lookup = new BatchLookup(list);
  const nameless = { id: 'x', name: '', customer_name: '', phone: '' };
  const leads = ['核桃', '古城', '昆仑'].map((name) => named(list, name));
  await lookup.handleBatchCompanyLookup([...leads, nameless]);
  company.faults.answer(new RegExp(named(list, '古城').id), 403, { code: 403 });
  await lookup.handleBatchFill();
  expect(lastAlert()).toBe('填写失败 / 请稍后重试');
  expect(lookup.current().rows).toMatchObject([
    { checked: false },
    { checked: true },
    { checked: false },
    { error: '客户无名称，无法查询' },
  ]);
  expect(named(list, '核桃').legal_person).toBeTruthy();
  expect(named(list, '昆仑').legal_person).toBeFalsy();
});
