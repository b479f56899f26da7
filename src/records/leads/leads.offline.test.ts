import { beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import type { LeadFollowupRow } from '@/records/base/leadTypes';

import {
  addLocalOutcallCustomer,
  consumeOutcallDirty,
  deleteLocalOutcallCustomer,
  deleteLocalOutcallCustomers,
  getLocalOutcallCustomer,
  getLocalOutcallCustomers,
  readLocalOutcallCustomers,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from './index';
import { getCachedFollowups, saveCachedFollowup } from './leadCache';
import { getAllOutcallFollowups, getLocalFollowupRecords, saveOutcallFollowups } from './leadFollowups';

beforeEach(async () => {
  await setAppMode('offline');
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});

const row = (id: string, customer_id: string): LeadFollowupRow => ({
  id,
  customer_id,
  contact_type: 'phone',
  contact_time: `2026-03-0${id}T00:00:00.000Z`,
  notes: '旧版备注',
  created_by: '王磊',
  created_at: '',
});

describe('leads on the phone', () => {
  it('get matching name and status fields and default values', async () => {
    await addLocalOutcallCustomer({
      name: ' ',
      customer_name: ' 老王烤肉 ',
      phone: 13800138000 as unknown as string,
      market_status: '已入市',
      electricity_usage: 0,
      usage_raw_kwh: 0,
      fixed_price: 0.45,
    });
    const [lead] = await getLocalOutcallCustomers();
    expect(lead).toMatchObject({
      id: expect.stringMatching(/^outcall_\d+_[0-9a-z]{7}$/),
      name: '老王烤肉',
      customer_name: '老王烤肉',
      phone: '13800138000',
      entry_status: '已入市',
      market_status: '已入市',
      price_mode: '固定价',
      status: '未联系',
      electricity_usage: null,
      usage_raw_kwh: 0,
      fixed_price: '0.45',
    });
  });

  it('change only in the given fields and mark the list as outdated', async () => {
    const old = { created_at: '2026-01-01', updated_at: '2026-01-01' };
    await addLocalOutcallCustomer({ id: 'a', name: '甲', phone: '1', address: '解放路', ...old });
    consumeOutcallDirty();
    await updateLocalOutcallCustomer('a', {
      customer_name: '新',
      name: '乙',
      entry_status: '已入市',
      phone: null as unknown as string,
      region: undefined,
      address: null,
      lead_status: 'no column',
    });
    expect([consumeOutcallDirty(), consumeOutcallDirty()]).toEqual([true, false]);
    const lead = await getLocalOutcallCustomer('a');
    expect(lead).toMatchObject({
      name: '乙',
      customer_name: '乙',
      market_status: '已入市',
      address: null,
      phone: '',
    });
    expect(lead!.created_at).toBe('2026-01-01');
    expect(lead!.updated_at! > '2026-01-01').toBe(true);
    await updateLocalOutcallCustomer('unknown', { name: '丙' });
    expect(await getLocalOutcallCustomers()).toHaveLength(1);
  });

  it('are deleted together with all their follow-ups, or not at all', async () => {
    await saveLocalOutcallCustomers(['a', 'b', 'c'].map((id) => ({ id, name: id })));
    await saveOutcallFollowups([row('1', 'a'), row('2', 'b')]);
    for (const customer_id of ['a', 'b']) await saveCachedFollowup({ id: `f${customer_id}`, customer_id });

    keyValueFaults.fail = (operation, key) => operation === 'set' && key === 'outcall_followups_cache';
    await expect(deleteLocalOutcallCustomer('a')).rejects.toThrow('store failure');
    keyValueFaults.fail = null;
    expect(await getLocalFollowupRecords('a')).toHaveLength(1);

    await deleteLocalOutcallCustomer('a');
    expect(await getAllOutcallFollowups()).toMatchObject([
      { customer_id: 'b', notes: '旧版备注', created_by: '王磊' },
    ]);
    expect(await getCachedFollowups('a')).toEqual([]);
    expect(await getCachedFollowups('b')).toHaveLength(1);
    expect(await deleteLocalOutcallCustomers([' b ', '', 'c'])).toEqual({ deleted: ['b', 'c'], skipped: 0 });
    expect(await getLocalOutcallCustomers()).toEqual([]);
  });

  it('are replaced as a whole or not at all', async () => {
    await saveLocalOutcallCustomers([{ id: 'a', name: '甲' }]);
    sqliteFaults.fail = (sql) => sql.startsWith('INSERT');
    await expect(saveLocalOutcallCustomers([{ id: 'b', name: '乙' }])).rejects.toThrow();
    sqliteFaults.fail = null;
    await saveLocalOutcallCustomers([
      { id: 'b' },
      { id: 'b', name: '乙' },
      ...(await readLocalOutcallCustomers()),
    ]);
    expect((await getLocalOutcallCustomers()).map(({ name }) => name).sort()).toEqual(['乙', '甲']);
  });

  it('are read with one retry and then shown as empty, while backups get an error', async () => {
    await saveLocalOutcallCustomers([{ id: 'a', name: '甲' }]);
    let failures = 1;
    sqliteFaults.fail = (sql) => sql.startsWith('SELECT *') && failures-- > 0;
    expect(await getLocalOutcallCustomers()).toHaveLength(1);
    sqliteFaults.fail = (sql) => sql.startsWith('SELECT *');
    expect(await getLocalOutcallCustomers()).toEqual([]);
    await expect(readLocalOutcallCustomers()).rejects.toThrow('sqlite failure');
  });
});

it('changes a private lead in both editions at once', async () => {
  await addLocalOutcallCustomer({ id: 'outcall_1', name: '甲', visibility: 'self' });
  const [queued] = JSON.parse(storedEntries.get('pending_lead_ops')!);
  expect(queued).toMatchObject({
    id: expect.stringMatching(/^pending_lead_\d+_[0-9a-z]{5}$/),
    parts: [{ data: { id: 'outcall_1', visibility: 'self' } }],
  });

  await updateLocalOutcallCustomer('outcall_1', { name: '乙' });
  await saveLocalOutcallCustomers(await readLocalOutcallCustomers());
  await setAppMode('network');
  await updateLocalOutcallCustomer(queued.id, { phone: '138' });
  const view = await getLocalOutcallCustomer(queued.id);
  expect(view).toMatchObject({ id: queued.id, customer_name: '乙', phone: '138' });
  expect(view).not.toHaveProperty('_pendingSync');
  // Merging backups writes back what was read.
  await saveLocalOutcallCustomers([view!]);
  await setAppMode('offline');
  expect(await getLocalOutcallCustomers()).toMatchObject([{ id: 'outcall_1', name: '乙', phone: '138' }]);

  await setAppMode('network');
  await addLocalOutcallCustomer({ name: '丙', visibility: 'self' });
  expect(await deleteLocalOutcallCustomers([queued.id])).toEqual({ deleted: [queued.id], skipped: 0 });
  await setAppMode('offline');
  const [left, ...more] = await getLocalOutcallCustomers();
  expect([left!.name, more]).toEqual(['丙', []]);
  await deleteLocalOutcallCustomer(left!.id);
  expect(storedEntries.get('pending_lead_ops')).toBe('[]');
});

it('adds missing columns to an old database and keeps its rows', async () => {
  vi.resetModules();
  const platform = await import('@/platform/sqlite/index.node');
  (await import('@/platform/keyValue/index.node')).storedEntries.set('app_mode', 'offline');
  platform.sqliteFile('local_outcall.db').exec(`
    CREATE TABLE outcall_customers (id TEXT PRIMARY KEY, customer_name TEXT NOT NULL, phone TEXT NOT NULL,
      market_status TEXT, created_at TEXT NOT NULL, updated_at TEXT NOT NULL);
    CREATE TABLE outcall_followup_records (id TEXT PRIMARY KEY, contact_type TEXT NOT NULL, contact_time TEXT NOT NULL,
      customer_id TEXT NOT NULL REFERENCES outcall_customers (id), created_at TEXT NOT NULL);
    INSERT INTO outcall_customers VALUES ('a', '甲', '1', '已入市', '1', '2'), ('b', '乙', '2', '', '1', '1'),
      ('test-1', '示例', '3', '', '1', '1');
    INSERT INTO outcall_followup_records VALUES ('1', 'phone', '1', 'gone', '1'), ('2', 'phone', '1', 'test-1', '1');
  `);
  const leads = await import('./index');
  expect(await leads.getLocalOutcallCustomers()).toMatchObject([
    { id: 'a', name: '甲', entry_status: '已入市', customer_status: '待跟进', price_mode: '固定价' },
    { id: 'b', name: '乙', entry_status: '未入市' },
  ]);
  expect(await (await import('./leadFollowups')).getAllLocalFollowupRecords()).toMatchObject([{ id: '1' }]);
});
