import { expect, it, vi } from 'vitest';

import { companyForTests, restartApp, signInOnPhone } from '@/core/testing';

const company = await companyForTests();
const ME = '13900000005';
const COUNT = 120;

it('writes a long queue rarely and sends nothing twice if the app ends midway', async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, ME);
  const ids: string[] = [];
  for (let at = 0; at < COUNT; at++)
    ids.push((await company.as(ME).post('/api/v1/leads', { name: `线索 ${at}`, phone: '1' })).data.id);

  const changed: string[] = [];
  company.faults.refuse(({ method, path }) => {
    if (method !== 'PUT') return false;
    if (changed.length === 70) return true;
    changed.push(path);
    return false;
  });
  const { keyValue } = await import('@/platform/keyValue/index.node');
  const writing = vi.spyOn(keyValue, 'setMany');
  const { pendingLeads, updateLocalOutcallCustomers } = await import('@/records/leads');
  await updateLocalOutcallCustomers(new Map(ids.map((id) => [id, { region: '疏勒县' }])));
  await vi.waitFor(() => expect(changed).toHaveLength(70), 10_000);
  const long = writing.mock.calls.filter(([entries]) => entries.some(([, text]) => text.length > 10_000));
  expect(long.length).toBeLessThan(15);

  // The last answers may still be on their way into the queue.
  await vi.waitFor(async () => expect(await pendingLeads.list()).toHaveLength(COUNT - 70), 10_000);
  await restartApp();
  company.faults.clear();
  company.faults.refuse(({ method, path }) => {
    if (method === 'PUT') changed.push(path);
    return false;
  });
  const { flushPendingLeadOps } = await import('@/records/leads');
  await flushPendingLeadOps();
  expect(changed).toHaveLength(COUNT);
  expect(new Set(changed).size).toBe(COUNT);
});
