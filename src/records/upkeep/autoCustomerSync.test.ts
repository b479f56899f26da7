import { beforeEach, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import { addLocalCustomer, pendingCustomers } from '@/records/customers';
import { pendingLeads } from '@/records/leads';
import { sendWaiting } from '@/records/queue';
import { registerToastListener } from '@/ui/feedback/toast';

import { runAutoCustomerSync } from './autoCustomerSync';

const company = await companyForTests();
const toasts: unknown[] = [];
registerToastListener(({ title, text, duration }) => void toasts.push({ title, text, duration }));

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  toasts.length = 0;
  await signInOnPhone(company, '13900000005');
});

async function queue(...names: string[]) {
  await company.offline();
  for (const name of names) await addLocalCustomer({ shop_sign_name: name });
  await company.online();
}

it('sends records with the fewest attempts first and reports how many arrived', async () => {
  await queue('甲', '乙');
  const change = { kind: 'leadChange', key: 'change', data: { phone: '1' } };
  await pendingLeads.add([{ id: 'a', time: '', parts: [change] }]);
  company.faults.answer('PUT /api/v1/leads/a', 200, { code: 200 });
  const before = company.requests.length;
  const [result, second] = await Promise.all([runAutoCustomerSync(true), runAutoCustomerSync(true)]);
  expect(result).toEqual({ done: 3, failed: 0 });
  expect(second).toBeNull();
  const writes = company.requests.slice(before).filter(({ method }) => method !== 'GET');
  expect(writes.map(({ path }) => path)).toEqual([
    '/api/v1/leads/a',
    '/api/v1/customers',
    '/api/v1/customers',
  ]);
  expect(toasts).toEqual([{ title: '离线数据已同步', text: '成功补传 3 条', duration: 2500 }]);
});

it('reports pending retries only if other uploads succeeded', async () => {
  await queue('丙', '丁');
  company.faults.refuse('POST /api/v1/customers');
  expect(await runAutoCustomerSync(true)).toEqual({ done: 0, failed: 2 });
  expect(toasts).toEqual([]);
  company.faults.clear();
  company.faults.answer('POST /api/v1/customers', 500, {}, 1);
  expect(await runAutoCustomerSync(true)).toEqual({ done: 1, failed: 1 });
  expect(toasts).toMatchObject([{ text: '成功补传 1 条，1 条稍后重试' }]);
  await runAutoCustomerSync(true);
});

it.each([
  [['戊'], '「戊」：没有权限'],
  [['己', '庚'], '2 项，请到设置中查看'],
])("reports a refused upload once and doesn't retry it", async (names, text) => {
  await queue(...names);
  company.faults.answer('POST /api/v1/customers', 403, { code: 403, msg: '没有权限' });
  await runAutoCustomerSync(true);
  expect(toasts).toMatchObject([{ title: '未能上传', text }]);
  company.faults.clear();
  expect(await runAutoCustomerSync(true)).toEqual({ done: 0, failed: 0 });
  expect(toasts).toHaveLength(1);
});

it('reports a refusal instead of the success message', async () => {
  await queue('辛', '壬');
  company.faults.answer('POST /api/v1/customers', 403, { code: 403, msg: '没有权限' }, 1);
  expect(await runAutoCustomerSync(true)).toEqual({ done: 1, failed: 1 });
  expect(toasts).toMatchObject([{ title: '未能上传' }]);
});

it('leaves the refusal on the screen when a save sends the queue at the same time', async () => {
  await queue('癸');
  company.faults.answer('POST /api/v1/customers', 403, { code: 403, msg: '没有权限' }, 1);
  const change = { kind: 'leadChange', key: 'change', data: { phone: '1' } };
  company.faults.answer('PUT /api/v1/leads/b', 200, { code: 200 });
  const sending = sendWaiting([pendingCustomers]);
  await pendingLeads.add([{ id: 'b', time: '', parts: [change] }]);
  const [result] = await Promise.all([runAutoCustomerSync(true), sending]);
  expect(result).toMatchObject({ done: 1 });
  expect(toasts).toMatchObject([{ title: '未能上传' }]);
});

it('runs at most once a minute unless forced, and only in the network edition', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3_600_000 });
  try {
    expect(await runAutoCustomerSync()).toEqual({ done: 0, failed: 0 });
    vi.setSystemTime(Date.now() + 59_999);
    expect(await runAutoCustomerSync()).toBeNull();
    vi.setSystemTime(Date.now() + 1);
    await setAppMode('offline');
    expect(await runAutoCustomerSync()).toBeNull();
    storedEntries.delete('app_mode');
    expect(await runAutoCustomerSync()).toBeNull();
    expect(await runAutoCustomerSync(true)).toEqual({ done: 0, failed: 0 });
  } finally {
    vi.useRealTimers();
  }
});
