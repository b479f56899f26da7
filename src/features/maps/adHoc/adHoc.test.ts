import { people } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { companyForTests, signInOnPhone } from '@/core/testing';
import { registerDialogListener } from '@/ui/dialogs';

import { AdHocRoute } from './AdHocRoute';
import { entriesInTable, entriesInText, routeOrder } from './entries';

const company = await companyForTests();

it('drives to the nearest entry next, and lists those without a position last', () => {
  const entries = Object.entries({ A: 39, B: null, C: 41, D: 40 }).map(([id, latitude]) => ({
    id,
    companyName: id,
    latitude,
    longitude: 76,
  }));
  expect(routeOrder(entries).map(({ id }) => id)).toEqual(['A', 'D', 'C', 'B']);
});

it('reads entries from typed lines and from tables', () => {
  expect(entriesInText('甲公司|喀什市某路|1号\r\n\n，没有名字\n 乙 ')).toEqual([
    { companyName: '甲公司', address: '喀什市某路 1号' },
    { companyName: '乙', address: '' },
  ]);
  expect(entriesInTable([['客户地址', '客户名称'], [' 某路 ', '甲'], ['', '示例公司'], []])).toEqual([
    { companyName: '甲', address: '某路' },
  ]);
  expect(entriesInTable([['单位'], ['乙', '其他']])).toEqual([{ companyName: '乙', address: '' }]);
});

it('keeps typed entries when saving fails, and measured distances while the route is unchanged', async () => {
  const dialogs: string[] = [];
  registerDialogListener(({ title, message }) => void dialogs.push(`${title} ${message}`));
  await signInOnPhone(company, people.wangLei);
  const route = new AdHocRoute();
  await route.load();
  await route.measure();
  route.type('无处可寻的公司');
  company.faults.refuse('POST /api/v1/temp-route/batch', 1);
  await route.save();
  expect(dialogs).toEqual(['保存失败 网络异常']);
  expect(route.current()).toMatchObject({ text: '无处可寻的公司', isBusy: false });

  await route.save();
  expect(route.current()).toMatchObject({ text: '', entries: { length: 5 }, segments: { length: 2 } });
});

it("doesn't claim an empty list before it is read, and reads it when needed", async () => {
  const dialogs: string[] = [];
  registerDialogListener(({ message }) => void dialogs.push(String(message)));
  await signInOnPhone(company, people.wangLei);
  company.faults.refuse(/temp-route|config/);
  const route = new AdHocRoute();
  await route.load();
  await route.resolve();
  expect(route.current()).toMatchObject({ isListed: false, webKey: null });
  expect(dialogs).toEqual([]);
  company.faults.clear();
  await route.measure();
  expect(route.current()).toMatchObject({ isListed: true, segments: { length: 2 } });

  for (const entry of route.current().entries)
    await company.as(people.wangLei).delete(`/api/v1/temp-route/${entry.id}`);
  await route.load();
  await route.navigate();
  expect(dialogs).toEqual(['还没有名单，先「录入名单」或「导入表格」']);
});
