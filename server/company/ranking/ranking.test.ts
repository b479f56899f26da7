import { afterAll, expect, it } from 'vitest';

import { startCompany } from '../../testing';
import { ServiceTime } from '../base/time';
import { groups, people, teams } from '../seed/people';
import { periodOf } from './periods';

const company = await startCompany();
afterAll(() => company.stop());

const EVER = 'period=custom&start=2000-01-01&end=2099-01-01';
const ranking = async (phone: string, query: string) =>
  (await company.as(phone).get(`/api/v1/ranking?${query}`)).data;
const sum = (rows: Record<string, number>[], figure: string) =>
  rows.reduce((all, row) => all + row[figure]!, 0);

it.each([
  [people.admin, '全部数据'],
  [people.kashgarOwner, '本团队'],
  [people.wangLei, '本小组'],
  [people.liNa, '仅自己'],
])('the ranking seen by %s counts exactly the customers in their list', async (phone, label) => {
  const { list } = (await company.as(phone).get('/api/v1/customers?pageSize=500')).data;
  const listed = (list as { isDraft?: boolean; customerStatus: string }[]).filter(({ isDraft }) => !isDraft);
  for (const dim of ['user', 'group', 'team']) {
    const data = await ranking(phone, `${EVER}&dim=${dim}`);
    expect(data).toMatchObject({ viewScope: { label }, totals: { formal: listed.length, lead: 0 } });
    expect(sum(data.byFormal, 'formal')).toBe(listed.length);
    expect(sum(data.statusRank.formal, 'count')).toBe(listed.length);
    expect(sum(data.byFollowups, 'followups')).toBe(data.totals.followups);
    expect(sum(data.byConversion, 'signed')).toBe(
      listed.filter((one) => one.customerStatus === '我方已签约').length,
    );
  }
});

it("ranks customers by owner and visits by author, only within the caller's scope", async () => {
  company.clock.advance(400 * 86_400_000);
  const add = async (phone: string, shopSignName: string, more = {}) =>
    (await company.as(phone).post('/api/v1/customers', { shopSignName, ...more })).data.id;
  await add(people.wangLei, '甲', { customerStatus: '我方已签约' });
  await add(people.wangLei, '草稿', { isDraft: true });
  await add(people.liNa, '乙');
  const customerId = await add(people.liNa, '丙');
  await company
    .as(people.chenGang)
    .post('/api/v1/customer-timeline', { customerId, type: '电话拜访', content: '好' });

  expect(await ranking(people.admin, 'period=today&dim=user')).toMatchObject({
    byFormal: [
      { name: '李娜', formal: 2, sub: '喀什团队 / 城区组' },
      { name: '王磊', formal: 1 },
    ],
    byFollowups: [{ name: '陈刚', followups: 1 }],
    byConversion: [
      { name: '王磊', conversion: 100 },
      { name: '李娜', conversion: 0 },
    ],
    statusRank: {
      formal: [
        { status: '待跟进', rank: 1, percent: 66.7 },
        { rank: 2, percent: 33.3 },
      ],
    },
  });
  for (const [phone, query, formal, followups] of [
    [people.admin, 'period=yesterday', 0, 0],
    [people.admin, `period=today&group_id=${groups.county}`, 0, 1],
    [people.admin, `period=today&team_id=${teams.kashgar}&user_id=${people.liNa}`, 2, 0],
    [people.liNa, `period=today&user_id=${people.chenGang}`, 0, 0],
    [people.sunTao, `period=today&team_id=${teams.kashgar}`, 0, 0],
  ] as const) {
    expect((await ranking(phone, query)).totals, query).toMatchObject({ formal, followups });
  }
  expect((await company.as(people.liNa).get('/api/v1/ranking/members')).data).toMatchObject([
    { name: '李娜' },
  ]);
  expect((await company.as(people.liNa).get('/api/v1/ranking?period=custom')).status).toBe(400);
});

it.each([
  ['yesterday', '2022-12-31', '2022-12-31'],
  ['week', '2022-12-26', '2023-01-01'],
  ['month', '2023-01-01', '2023-01-31'],
  ['last_month', '2022-12-01', '2022-12-31'],
])("the period %s is correct on a New Year's Day that is a Sunday", (period, start, end) => {
  const time = new ServiceTime(() => Date.parse('2023-01-01T00:30+08:00'), 'Asia/Shanghai');
  expect(periodOf(time, { period })).toMatchObject({ start, end });
});
