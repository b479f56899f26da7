import type { Page } from '@playwright/test';

import { people } from '../server/company/seed/people';
import { expect, expectMessage, field, press, test } from './fixtures';

const card = (page: Page, text: string) => page.getByRole('article').filter({ hasText: text, visible: true });
const allowNotifications = (page: Page) =>
  page.evaluate(() => globalThis.__device.permissions.set('notifications', 'granted'));

test('keeps a typed reminder while a customer is picked and after a failed save', async ({
  page,
  openApp,
  company,
}) => {
  await openApp({ signedInAs: people.liNa, at: '/reminders' });
  await press(page, '新建');
  await field(page, '提醒内容').fill('带合同去签字');
  await press(page, /^选择客户/);
  await card(page, '录入人')
    .first()
    .tap({ position: { x: 40, y: 26 } });
  await expect(field(page, '提醒内容')).toHaveValue('带合同去签字');

  company.faults.refuse('POST /api/v1/reminders');
  await press(page, '保存');
  await expectMessage(page, '保存失败');
  company.faults.clear();
  await press(page, '保存');
  await expect(card(page, '带合同去签字')).toHaveCount(1);
});

test('counts a broadcast on the tab, and deletes it after opening its notification', async ({
  page,
  openApp,
  company,
}) => {
  // Deletes the records that would cause notices of the app itself, since these are counted, too.
  for (const table of ['messages', 'customer_timeline', 'customer_files', 'reminders', 'customers'])
    company.db.run(`DELETE FROM ${table}`);
  await openApp({ signedInAs: people.wangLei });
  await expect(page.getByText('客户列表')).toBeVisible();
  await allowNotifications(page);
  company.sendBroadcast('停电通知', '周六全天检修');
  await page.goto('/');
  await expect(page.getByRole('tab', { name: '我的' })).toContainText('1');
  await page.waitForFunction(() => globalThis.__device.notifications.shown().length === 1);
  await page.evaluate(() => {
    const { notifications } = globalThis.__device;
    return notifications.launchBy(notifications.shown()[0].id);
  });

  await page.goto('/');
  await expect(page.getByText('周六全天检修')).toBeVisible();
  await press(page, '删除消息');
  await press(page, '删除');
  await expect(page.getByRole('tab', { name: '我的' })).not.toContainText('1');
  expect((await company.as(people.wangLei).get('/api/v1/messages')).data.total).toBe(0);
});

test("shows the new day's plans in an app left open overnight", async ({ page, openApp }) => {
  const plans = ['2026-12-28', '2026-12-29'].map((day) => ({
    id: `local_${day}`,
    shop_sign_name: `酒店${day}`,
    status: '待跟进',
    follow_up_date: day,
    created_by: '王磊',
  }));
  await page.clock.setSystemTime('2026-12-28T18:00:00+08:00');
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers: plans, at: '/reminders' });
  await page.getByText('今天', { exact: true }).tap();
  await expect(card(page, '酒店')).toContainText('2026-12-28');

  await page.evaluate(() => globalThis.__device.appState.set('background'));
  await page.clock.setSystemTime('2026-12-29T08:00:00+08:00');
  await page.evaluate(() => globalThis.__device.appState.set('active'));
  await expect(card(page, '酒店')).toContainText('2026-12-29');
});

test('a reminder rings at the time to which a colleague has moved it', async ({ page, openApp, company }) => {
  company.db.run('DELETE FROM reminders');
  const day = company.time.day(company.time.now() + 86_400_000);
  const colleague = company.as(people.kashgarOwner);
  const reminder = { reminder_time: `${day}T15:00:00`, content: '带合同去签字' };
  const { data } = await company.as(people.wangLei).post('/api/v1/reminders', reminder);
  await openApp({ signedInAs: people.wangLei });
  await allowNotifications(page);
  await page.goto('/');
  const alarms = () =>
    page.evaluate(async () => JSON.stringify(await globalThis.__device.notifications.scheduled()));
  await expect.poll(alarms).toContain('15:00');

  await page.evaluate(() => globalThis.__device.appState.set('background'));
  await colleague.put(`/api/v1/reminders/${data.id}`, { reminder_time: `${day}T11:00:00` });
  await page.evaluate(() => globalThis.__device.appState.set('active'));
  await expect.poll(alarms).toContain('11:00');
});
