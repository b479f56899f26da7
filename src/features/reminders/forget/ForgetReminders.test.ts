import { people } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, signInOnPhone } from '@/core/testing';

import { watchToasts } from '../testing';
import { ForgetReminders } from './ForgetReminders';

const company = await companyForTests();
const toasts = watchToasts();
const draft = { title: ' 送合同 ', note: '', date: '2099-03-05', time: '14:30' };

it('creates and completes a reminder, and reports failures', async () => {
  await signInOnPhone(company, people.liNa);
  const reminders = new ForgetReminders();
  expect(await reminders.create(draft)).toBeNull();
  await reminders.load();
  const [made] = reminders.current().records!;
  expect(made).toMatchObject({ title: '送合同', remind_at: '2099-03-05T14:30:00' });
  await reminders.doAction(made!.id, 'complete');
  await reminders.doAction('../messages', 'delete');
  expect(toasts.at(-1)).toMatchObject({ title: '操作失败', text: '提醒不存在' });

  await setAppMode('offline');
  company.requests.length = 0;
  expect(await reminders.create(draft)).toBe('遗忘提醒需要登录网络版');
  expect(company.requests).toEqual([]);
  await setAppMode('network');
  await reminders.load();

  company.faults.refuse(/forget/);
  expect(await reminders.create(draft)).toContain('网络请求失败');
  await reminders.load();
  expect(reminders.current()).toMatchObject({ records: [{ status: 'completed' }], isStale: true });
  resetMemoryCaches();
  await reminders.load();
  expect(toasts.at(-1)).toMatchObject({ title: '加载失败', text: '网络异常，遗忘提醒依赖后端服务' });
  expect(reminders.current()).toMatchObject({ records: null, stats: { completed: 1 } });
});

it('creates a reminder only once when an answer was lost, and again after it was cancelled', async () => {
  await signInOnPhone(company, people.wangLei);
  const reminders = new ForgetReminders();
  const made = async () => {
    await reminders.load();
    return reminders.current().records!.filter(({ remind_at }) => remind_at === '2099-03-05T14:30:00');
  };
  company.faults.dropAnswer('POST /api/v1/forget-reminders', 1);
  expect(await reminders.create(draft)).toContain('网络请求失败');
  expect(await reminders.create(draft)).toBeNull();
  const [first, ...others] = await made();
  expect(others).toEqual([]);

  await reminders.doAction(first!.id, 'cancel');
  company.faults.refuse('POST /api/v1/forget-reminders', 1);
  expect(await reminders.create(draft)).toContain('网络请求失败');
  expect(await reminders.create(draft)).toBeNull();
  expect((await made()).map(({ status }) => status).sort()).toEqual(['cancelled', 'pending']);
});
