import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { isNetworkError } from '@/records/queue';

import {
  flushPendingLeadOps,
  getPendingLeadCount,
  getPendingLeadCreateViews,
  getPendingLeadOps,
  pendingLeads,
  pushPendingLeadOp,
} from './pendingQueue';

const company = await companyForTests();
const createdAt = '2026-03-01T00:00:00.000Z';
const view = { id: 'pending_lead_1', customer_name: '甲', name: '甲', phone: '138' };
const create = { op: 'create', id: 'pending_lead_1', payload: { name: '甲' }, view, createdAt } as const;

beforeEach(async () => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await signInOnPhone(company, '13900000005');
});

it.each([
  [new Error('Connection TIMEOUT'), true],
  [new Error('网络请求失败，请检查后端服务是否已启动'), true],
  ['socket hang up', true],
  [new Error('更新客户失败'), false],
  [null, false],
])('%s counts as a loss of network: %s', (error, expected) => {
  expect(isNetworkError(error)).toBe(expected);
});

describe('the lead queue', () => {
  it('joins changes of one lead at its end, counted afresh', async () => {
    await pushPendingLeadOp({ op: 'update', id: 'a', payload: { customer_status: '有意向' }, createdAt });
    await pushPendingLeadOp({ op: 'update', id: 'b', payload: { phone: '1' }, createdAt });
    company.faults.refuse('PUT /api/v1/leads');
    expect(await flushPendingLeadOps()).toEqual({ total: 2, done: 0, failed: 2 });
    await pushPendingLeadOp({ op: 'update', id: 'a', payload: { follow_up_tag: '已报价' }, createdAt });
    expect(await getPendingLeadOps()).toMatchObject([
      { id: 'b', tries: 1 },
      { id: 'a', tries: 0, payload: { customer_status: '有意向', follow_up_tag: '已报价' } },
    ]);
  });

  it('never sends leads that stay on the phone, and counts and shows them', async () => {
    await pushPendingLeadOp({ ...create, payload: { name: '甲', visibility: 'self' } });
    await pushPendingLeadOp({ op: 'update', id: 'b', payload: { phone: '1' }, createdAt });
    company.faults.answer('PUT /api/v1/leads/b', 200, { code: 201, data: {} });
    expect(await getPendingLeadCount()).toBe(2);
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await getPendingLeadCreateViews()).toEqual([{ ...view, _pendingSync: true }]);
    await setAppMode('offline');
    expect(await getPendingLeadCount()).toBe(1);
    expect(await flushPendingLeadOps()).toEqual({ total: 0, done: 0, failed: 0 });
  });

  it('takes a refusal in the body for a failure', async () => {
    await pushPendingLeadOp(create);
    company.faults.answer('POST /api/v1/leads', 200, { code: 400, msg: '不行' });
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 0, failed: 1 });
  });

  it('keeps changes that interleave, also one made while its older version is on its way', async () => {
    await Promise.all(
      ['a', 'b', 'c'].map((id) =>
        pushPendingLeadOp({ op: 'update', id, payload: { phone: '1' }, createdAt }),
      ),
    );
    expect(await getPendingLeadCount()).toBe(3);
    const release = company.faults.hold('PUT /api/v1/leads/a');
    company.faults.answer('PUT /api/v1/leads', 200, { code: 200 });
    const flush = flushPendingLeadOps();
    await vi.waitFor(() => expect(company.requests.at(-1)?.path).toBe('/api/v1/leads/a'));
    await pushPendingLeadOp({ op: 'update', id: 'a', payload: { phone: '2', name: '新' }, createdAt });
    release();
    expect(await flush).toEqual({ total: 3, done: 3, failed: 0 });
    expect(await getPendingLeadOps()).toMatchObject([{ id: 'a', payload: { phone: '2', name: '新' } }]);
  });

  it('takes a create that was accepted without a word for done', async () => {
    await pushPendingLeadOp(create);
    company.faults.answer('POST /api/v1/leads', 200, { code: 201 });
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(await getPendingLeadCount()).toBe(0);
  });

  it('makes no record twice when the queue could not be written after it was made', async () => {
    await pushPendingLeadOp(create);
    company.faults.answer('POST /api/v1/leads', 200, { code: 200, data: { id: 'lead-1' } });
    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'pending_lead_ops';
    expect(await flushPendingLeadOps()).toMatchObject({ failed: 1 });
    keyValueFaults.fail = null;
    const posts = company.requests.length;
    await pendingLeads.changeCreate('pending_lead_1', { phone: '139' }, { phone: '139' });
    company.faults.answer('PUT /api/v1/leads/lead-1', 200, { code: 200 });
    expect(await flushPendingLeadOps()).toEqual({ total: 1, done: 1, failed: 0 });
    expect(company.requests.slice(posts).map(({ method, path }) => `${method} ${path}`)).toEqual([
      'PUT /api/v1/leads/lead-1',
    ]);
    expect(await getPendingLeadCount()).toBe(0);
  });

  it('reads text that is no list as empty, but never writes over what could not be read', async () => {
    storedEntries.set('pending_lead_ops', '{"torn');
    expect(await getPendingLeadOps()).toEqual([]);
    await pushPendingLeadOp(create);
    keyValueFaults.fail = (operation, key) => operation === 'get' && key === 'pending_lead_ops';
    await expect(pushPendingLeadOp({ ...create, id: 'pending_lead_2' })).rejects.toThrow();
    keyValueFaults.fail = null;
    expect(await getPendingLeadCount()).toBe(1);
  });
});
