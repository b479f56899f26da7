import { beforeEach, expect, it } from 'vitest';

import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { linkTakers, openedLinks } from '@/platform/linking/index.node';
import { shownAlerts } from '@/platform/systemAlert/index.node';
import { addLocalOutcallCustomer, getLocalOutcallCustomers } from '@/records/leads';

import { companyFrom } from '../companyInfo';
import { getSearchRecords } from '../history/searchRecords';
import { offlineWithModel } from '../testing';
import { CompanySearch } from './CompanySearch';
import { fillIntoLeads, showOnMap } from './resultActions';

const company = await companyForTests();
const outside = await outsideForTests();
beforeEach(() => void (shownAlerts.length = 0));

const titles = () => shownAlerts.map(({ title }) => title);
const about = (word: string) => (request: { body: unknown }) => JSON.stringify(request.body).includes(word);

it('requests suggestions once typing pauses, and none for the name just searched', async () => {
  await offlineWithModel();
  const lookup = new CompanySearch();
  for (const text of ['喀', '喀什', '喀什昆', '喀什昆仑']) lookup.type(text);
  await eventually(() => expect(lookup.current().suggestions).toHaveLength(2));
  expect(outside.requests).toHaveLength(1);
  await lookup.search('喀什昆仑商贸有限公司');
  expect(lookup.current()).toMatchObject({
    suggestions: [],
    isSuggesting: false,
    result: { legalRepresentative: '刘建军' },
  });
});

it('shows only the latest search, and no result after clearing', async () => {
  await offlineWithModel();
  const lookup = new CompanySearch();
  const release = outside.faults.hold((request) => !about('古城')(request));
  const earlier = [lookup.search('昆仑'), lookup.search('无名')];
  await lookup.search('古城');
  release();
  await Promise.all(earlier);
  expect(lookup.current().result?.legalRepresentative).toBe('马燕');

  const cleared = lookup.search('核桃');
  lookup.clear();
  await cleared;
  expect(lookup.current()).toMatchObject({ result: null, isSearching: false });
  expect(shownAlerts).toEqual([]);
  await eventually(async () => expect(await getSearchRecords()).toHaveLength(3));
});

it('fills a lead only with real data, and lists only the filled fields', async () => {
  await offlineWithModel();
  await addLocalOutcallCustomer({ name: ' 甲公司 ', phone: '13800138000', address: '旧址' });
  const facts = { contactPhone: '未找到', registeredAddress: ' - ', legalRepresentative: '张三' };
  await fillIntoLeads(companyFrom({ ...facts, companyName: '甲公司' }));
  expect(shownAlerts[0]?.message).toMatch(/^已更新「甲公司」的法人\n/);
  await fillIntoLeads(companyFrom({ companyName: '甲公司', contactPhone: '未查到' }));
  expect(await getLocalOutcallCustomers()).toMatchObject([
    { phone: '13800138000', address: '旧址', legal_person: '张三' },
  ]);

  await fillIntoLeads(companyFrom({ ...facts, companyName: '乙公司' }));
  const made = (await getLocalOutcallCustomers()).find(({ name }) => name === '乙公司');
  expect(made).toMatchObject({ contact_person: '张三', created_by: '工商查询' });
  expect(made?.phone || made?.address).toBeFalsy();
  expect(titles()).toEqual(['填写成功', '无可填信息', '已新建线索客户']);
});

it("keeps a lead's phone number when the registry's number has hidden digits", async () => {
  await offlineWithModel();
  await addLocalOutcallCustomer({ name: '甲公司', phone: '13800138000' });
  const phoneAfter = async (contactPhone: string) => {
    await fillIntoLeads(companyFrom({ companyName: '甲公司', contactPhone }));
    return (await getLocalOutcallCustomers())[0]?.phone;
  };
  expect(await phoneAfter('0998-282****')).toBe('13800138000');
  expect(await phoneAfter('139****9000、0998-2822222')).toBe('0998-2822222');
  const asShown = '0998-2822222；13900139000';
  expect(await phoneAfter(asShown)).toBe(asShown);
});

it("creates no lead when the leads can't be read, and only one on a double tap", async () => {
  await signInOnPhone(company, '13900000005');
  const lookup = new CompanySearch();
  await lookup.search('核桃');
  const made = async () =>
    (await getLocalOutcallCustomers()).filter(({ name }) => name === '叶城县核桃油脂有限公司');
  company.faults.refuse(/^GET/);
  await lookup.fill();
  company.faults.clear();
  expect(await made()).toEqual([]);
  await Promise.all([lookup.fill(), lookup.fill()]);
  expect(await made()).toMatchObject([{ legal_person: '韩志远', phone: '0998-7284519' }]);
  expect(titles()).toEqual(['填写失败', '已新建线索客户']);
});

it('creates only one lead when the screen is reopened during the fill', async () => {
  await offlineWithModel();
  const screens = [new CompanySearch(), new CompanySearch()];
  for (const screen of screens) await screen.search('核桃');
  await Promise.all(screens.map((screen) => screen.fill()));
  expect(titles()).toEqual(['已新建线索客户', '填写成功']);
});

it("opens the second map service when the first one can't be opened", async () => {
  linkTakers.takes = (link) => link.includes('/geocoder');
  await showOnMap('A&B #1');
  expect(openedLinks).toEqual([expect.stringContaining('?address=A%26B%20%231&output=html')]);
  linkTakers.takes = () => false;
  await showOnMap('喀什');
  expect(shownAlerts).toMatchObject([{ message: '无法打开地图，请手动搜索地址' }]);
});
