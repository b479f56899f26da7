import { groups, people, teams } from '~server/company/seed/people';
import { it } from 'vitest';

import { BASE } from '@/core/backend/apiClient';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { clearLocalData } from '@/features/settings/data/clearLocalData';
import { saveLocalCustomers, saveLocalVisits } from '@/records/customers';
import { saveLocalOutcallCustomers } from '@/records/leads';

import { openApp, signInOffline } from './app';
import { type Figure, printFigures, runs, timed } from './figures';
import { customer, day, many } from './phoneCustomers';

/** A company of 2,000 accounts in 100 teams, one of them of 500, with 200 customers in the pool. */
const company = await companyForTests();
company.setSetting('app_lock_enabled', false);
company.db.transaction(() => {
  const { db } = company;
  for (let index = 0; index < 98; index++)
    db.insert('teams', { id: `t${index}`, name: `团队 ${index}`, created_at: 0 });
  for (let index = 0; index < 2000; index++) {
    const name = `${'赵钱孙李周吴郑王'[index % 8]}业务${index}`;
    const team_id = index < 500 ? teams.kashgar : `t${index % 98}`;
    const id = String(13_700_000_000 + index);
    db.insert('users', {
      id,
      display_name: name,
      real_name: name,
      team_id,
      password_hashes: [],
      created_at: 0,
    });
  }
  for (let index = 0; index < 200; index++) {
    const fields = {
      shopSignName: `公海门头 ${index}`,
      region: '喀什市',
      contactName: '张经理',
      address: '人民路 1 号',
    };
    const times = { returned_at: 0, created_at: 0, updated_at: 0 };
    db.insert('customers', {
      id: `pool${index}`,
      fields,
      searched: '',
      in_pool: 1,
      created_by: people.admin,
      ...times,
    });
  }
});

const shows = (text: string) => `document.body.textContent.includes(${JSON.stringify(text)})`;
const lastAnswer = (path: string) =>
  `performance.getEntriesByType('resource').findLast(({ name }) => name.includes('${path}')).responseEnd`;

it('user search and data wipe in Node.js', async () => {
  const asAdmin = company.as(people.admin);
  const fill = async () => {
    await signInOffline();
    await saveLocalCustomers(many(5000, customer));
    await saveLocalVisits(
      many(20_000, (index) => ({
        id: `v${index}`,
        customer_id: customer(index % 5000).id,
        visit_date: day(index),
      })),
    );
    await saveLocalOutcallCustomers(
      many(5000, (index) => ({ id: `outcall_${index}`, name: `线索 ${index}` })),
    );
  };
  printFigures('Administration and wipe', [
    {
      what: 'a page of users with a keyword',
      ms: await timed(() => asAdmin.get('/api/v1/admin/users?keyword=业务')),
      limit: 50,
    },
    {
      what: 'wipe of 5,000 customers, 20,000 visits, 5,000 leads',
      ms: await timed(clearLocalData, 1, fill),
      limit: 3000,
    },
  ]);
});

it('profile, settings and administration in the browser', async () => {
  await signInOnPhone(company, people.admin);
  const app = await openApp({ apiBase: BASE });
  const { page } = app;
  const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
  const figures: Figure[] = [];
  const measure = async (what: string, limit: number, shown: string, press: () => Promise<unknown>) =>
    void figures.push({ what, limit, ms: await app.until(shown, press) });
  const list = async (what: string, path: string, text: string, press: () => Promise<unknown>) => {
    await page.evaluate(() => performance.clearResourceTimings());
    const ms = await app.until(shows(text), press, lastAnswer(path));
    const whole = await page.evaluate<number>('seen.shownAt - seen.pressedAt');
    figures.push({
      what: `${what}, after the answer`,
      ms,
      limit: 300,
      note: `${Math.round(whole)} ms from the tap`,
    });
  };
  const scroll = async (what: string) =>
    void figures.push({
      what: `${what}: longest task while scrolling`,
      ms: await app.longestTaskWhileScrolling(),
      limit: 50,
    });
  const back = async () => {
    await button('返回').tap();
    await app.rest();
  };

  company.faults.delay('GET /api/v1/user/me', 5000);
  const firstTaps = await runs(async () => {
    await app.start('/network', page.getByRole('article').first());
    return app.until(shows('消息中心'), () => page.getByRole('tab').last().tap());
  }, 5);
  figures.push({ what: 'profile tab after a start, backend 5 s', ms: firstTaps, limit: 200 });
  company.faults.clear();
  await measure('settings', 300, shows('悬浮按钮设置'), () => button('设置').tap());
  await measure('a section', 100, shows('显示地址'), () => button('现场拍照设置').tap());
  await measure('a switch', 100, `!${shows('显示地址')}`, () => page.getByLabel('启用照片水印').tap());

  await app.start('/network/account', button('用户管理'));
  await list('users', 'admin/users', '启用中', () => button('用户管理').tap());
  await back();
  await list('contacts', '/members', '团队其他成员', () => button('团队通讯录').tap());
  await scroll('contacts');
  await back();
  await list('teams', '/teams', '负责人：', () => button('团队管理').tap());
  await list('members', '/members', '13900000007', () => page.getByText('负责人：马志强').tap());
  await scroll('members');

  await app.start(`/network/group-members?id=${groups.city}&teamId=${teams.kashgar}`, button('添加成员'));
  await list('picker of 500', '/members', '13900000007', () => button('添加成员').tap());
  await page.getByPlaceholder('搜索手机号 / 昵称').focus();
  await measure('a key stroke in the picker', 100, `!${shows('13900000007')}`, () =>
    page.keyboard.press('8'),
  );

  await app.start('/network/public-sea', page.getByText('个可领取客户'));
  await scroll('pool');
  printFigures('Profile, settings and administration, processor slowed four times', figures);
});
