import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { where } from '../base/store';
import { people } from '../seed/people';
import { deleteCustomers } from './records';

let company: TestCompany;
beforeAll(async () => {
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
});
afterAll(() => company.stop());

const API = '/api/v1/customer-duplicates';
let wangLei: ReturnType<TestCompany['as']>;
let otherTeam: string;
beforeEach(async () => {
  deleteCustomers(company, where('1'));
  company.db.run('DELETE FROM signed_companies');
  company.addSignedCompany({ shopSignName: '天山超市', ownerName: '赵敏' });
  wangLei = company.as(people.wangLei);
  await wangLei.post('/api/v1/customers', { shopSignName: ' 天山超市', contactPhone: '138-0000 0001' });
  company.clock.advance(1000);
  otherTeam = (
    await company.as(people.sunTao).post('/api/v1/customers', {
      shopSignName: '天山超市二店',
      companyName: '天山商贸有限公司',
      contactPhone: '13900001111',
      legalPersonPhone: '138 0000 0001',
      customerStatus: '我方已签约',
    })
  ).data.id;
});

const check = async (body: object) => (await wangLei.post(`${API}/check`, body)).data;

it('finds equal names and phone numbers across all teams and in the list of signed companies', async () => {
  const { duplicated, reasons } = await check({
    shopSignName: '天山超市 ',
    companyName: '天山商贸有限公司',
    contactPhone: '138-00000001',
  });
  expect(duplicated).toBe(true);
  expect(
    reasons.map(({ field, label, value, customers }: Record<string, unknown[]>) => [
      field,
      label,
      value,
      customers!.map((customer) => (customer as { shopSignName: string }).shopSignName),
    ]),
  ).toEqual([
    ['shopSignName', '门头名称', '天山超市 ', ['天山超市', ' 天山超市']],
    ['companyName', '工商营业执照名称', '天山商贸有限公司', ['天山超市二店']],
    ['contactPhone', '手机号', '138-00000001', [' 天山超市', '天山超市二店']],
  ]);
  expect(reasons[0].customers[0]).toMatchObject({
    source: 'signed_list',
    customerStatusText: '已签客户名单',
  });
  expect(reasons[0].customers[1]).toMatchObject({
    phone: '138-0000 0001',
    signed: false,
    followUpStatus: '未跟进',
  });
  expect(reasons[1].customers[0]).toMatchObject({ phone: '', signed: true, ownerName: '孙涛' });
});

it('ignores the customer being edited and phone numbers that are too short', async () => {
  expect(await check({ companyName: '天山商贸有限公司', excludeCustomerId: otherTeam })).toEqual({
    duplicated: false,
    reasons: [],
  });
  expect(await check({ contactPhone: '0001' })).toMatchObject({ duplicated: false });
});

it('searches for the exact name first, then for partial matches, page by page', async () => {
  const search = async (query: string) => {
    const { list, ...rest } = (await wangLei.get(`${API}/search?${query}`)).data;
    return { ...rest, names: list.map(({ shopSignName }: { shopSignName: string }) => shopSignName.trim()) };
  };
  expect(await search('keyword=天山超市')).toEqual({
    total: 2,
    matchMode: 'exact',
    names: ['天山超市', '天山超市'],
  });
  const pages = [await search('keyword=超市&pageSize=2'), await search('keyword=超市&pageSize=2&page=2')];
  expect(pages).toMatchObject([
    { total: 3, matchMode: 'like' },
    { total: 3, matchMode: 'like' },
  ]);
  expect(pages.flatMap(({ names }) => names).sort()).toEqual(['天山超市', '天山超市', '天山超市二店']);
  expect(await search('keyword=+')).toEqual({ total: 0, matchMode: 'empty', names: [] });
});
