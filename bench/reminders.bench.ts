import { it } from 'vitest';

import { todayKeyPlus } from '@/core/lib/dateKeys';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { generateAutoMessages } from '@/features/reminders/messages/autoMessages';
import { saveLocalMessages } from '@/features/reminders/messages/messageStore';
import { getLocalUnreadCount } from '@/features/reminders/messages/messageSync';
import { reminderIn } from '@/features/reminders/testing';
import { saveLocalCustomers } from '@/records/customers';

import { FROM_LAST_READ, openApp, signInOffline, SLOWER } from './app';
import { type Figure, printFigures, timed } from './figures';
import { customer, many } from './phoneCustomers';

/** Each customer's follow-up lies in the last forty days, and so gives a notice. */
const customers = many(5000, (index) => ({
  ...customer(index),
  status: '有意向',
  contract_expiry_date: '',
  follow_up_date: todayKeyPlus(-(index % 40)),
}));

/** 400 are to come, the others are completed. */
const reminders = many(1000, (index) => ({
  ...reminderIn(
    index < 400 ? 2 + (index % 60) : -(index % 60),
    index < 400 ? {} : { status: 'completed', effective_status: 'completed' },
  ),
  id: `r${index}`,
  customer_id: customer(index).id,
  customer_name: `客户门头 ${index}`,
  created_at: '2026-01-01',
}));

const messages = many(5000, (index) => ({
  id: String(index),
  type: 'system',
  title: `数据导出 ${index}`,
  content: '已导出 5000 个客户、12000 条拜访记录',
  is_read: index % 2 === 0,
  created_at: new Date(Date.now() - index * 60_000).toISOString(),
}));

const shows = (text: string) => `document.body.textContent.includes('${text}')`;

it('reminders and messages', { timeout: 600_000 }, async () => {
  await signInOffline();
  await saveLocalCustomers(customers);
  const refill = () => saveLocalMessages(messages);
  await generateAutoMessages();
  printFigures(`5,000 messages in Node.js (limits are a phone's divided by ${SLOWER})`, [
    {
      what: '5,000 notices into them',
      ms: await timed(generateAutoMessages, 3, refill),
      limit: 1000 / SLOWER,
    },
    { what: 'the same again, nothing new', ms: await timed(generateAutoMessages) },
    { what: 'unread count', ms: await refill().then(() => timed(getLocalUnreadCount)), limit: 50 / SLOWER },
    { what: 'the first after a start', ms: await timed(getLocalUnreadCount, 3, resetMemoryCaches) },
  ]);

  const { page, ...app } = await openApp();
  await app.fillTable('app.db', 'reminders', reminders);
  await page.evaluate(() => globalThis.__device.permissions.set('notifications', 'granted'));
  const button = (name: string) => page.getByRole('button', { name, exact: true });
  const figures: Figure[] = [];
  const measure = async (what: string, limit: number | undefined, ...watch: Parameters<typeof app.until>) =>
    void figures.push({ what, limit, ms: await app.until(...watch) });

  await app.start('/message-detail', button('去消息中心'));
  await measure('message centre, the stored messages', 500, shows('数据导出'), () =>
    button('去消息中心').tap(),
  );
  // Waits for the stored messages, and then for the app's own notices.
  await page.getByText(/消息中心 \((?!2500)\d{4}\)/).waitFor({ timeout: 120_000 });
  await app.rest();

  const openReminders = () => page.getByRole('article', { name: '预约提醒' }).tap();
  await measure('reminders, from the tap to the first cards', undefined, shows('送合同'), openReminders);
  await button('返回').last().tap();
  await page.waitForTimeout(4000);
  await measure('… from the last read', 1000, shows('送合同'), openReminders, FROM_LAST_READ);
  const isPressed = (name: string) => `document.querySelector('[aria-label=${name}][aria-pressed=true]')`;
  for (const chip of ['本月', '全部时间'])
    await measure(`chip ${chip}`, 300, isPressed(chip), () => button(chip).tap());
  await measure('month view', 300, shows('当天有预约'), () => button('日历').tap());
  const next = new Date(new Date().getFullYear(), new Date().getMonth() + 1);
  await measure('another month', 300, shows(` 年 ${next.getMonth() + 1} 月`), () => button('下个月').tap());
  await button('列表').tap();
  await app.rest();
  figures.push({
    what: 'longest task while scrolling',
    ms: await app.longestTaskWhileScrolling(),
    limit: 50,
  });

  await button('通知设置').tap();
  await app.rest();
  const longest = await app.longestTask(() =>
    measure('rescheduling 400', 3000, shows('已重新调度 400 条'), () => button('重新调度所有通知').tap()),
  );
  figures.push({ what: '… its longest task', ms: longest });
  printFigures(`5,000 follow-ups, 1,000 reminders, 5,000 messages; Chromium slowed ${SLOWER} times`, figures);
});
