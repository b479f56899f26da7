import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import { sqliteFaults, sqliteFile } from '@/platform/sqlite/index.node';

import { DEFAULT_FUEL_SETTINGS, type FuelRecord } from './fuelTypes';
import {
  addFuelDriver,
  addFuelRecord,
  deleteFuelDriver,
  deleteFuelRecord,
  getAllChangeHistory,
  getDeletedFuelRecords,
  getFuelDrivers,
  getFuelRecords,
  getFuelSettings,
  getFuelSettingsForMonth,
  getFuelSummary,
  matchesSentTrip,
  readFuelRecords,
  saveDeletedFuelRecords,
  saveFuelDrivers,
  saveFuelRecords,
  updateFuelDriver,
  updateFuelRecord,
  updateFuelSettings,
} from './index';

const company = await companyForTests();
const SALESMAN = '13900000006';
const ADMIN = '13900000002';

const trip = (more: Partial<FuelRecord> = {}): Omit<FuelRecord, 'id'> => ({
  record_date: '2026-03-01',
  driver_id: 'default',
  vehicle_type: 'fuel',
  mileage: 12,
  fuel_cost: 0,
  created_by: '王磊',
  ...more,
});

beforeEach(() => {
  for (const method of ['error', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {});
});
afterEach(() => vi.useRealTimers());

describe('on the phone', () => {
  beforeEach(() => setAppMode('offline'));

  it('keeps all fuel settings and their values for each month', async () => {
    expect(await getFuelSettings()).toEqual(DEFAULT_FUEL_SETTINGS);
    // 07:30 on the first in Shanghai is still the previous month in UTC.
    vi.useFakeTimers({ now: new Date(2026, 2, 1, 7, 30), toFake: ['Date'] });
    await updateFuelSettings({ highway_rate: 0, hybrid_consumption: 5 });
    expect(await getFuelSettings()).toEqual({
      ...DEFAULT_FUEL_SETTINGS,
      highway_rate: 0,
      hybrid_consumption: 5,
    });
    vi.setSystemTime(new Date(2026, 4, 1, 12));
    await updateFuelSettings({ fuel_price: 8 });
    expect(Object.keys(JSON.parse(storedEntries.get('@fuel_cost_monthly_snapshots')!))).toEqual([
      '2026-02',
      '2026-05',
    ]);
    expect(await getFuelSettingsForMonth('2026-04')).toMatchObject({
      fuel_price: 7.5,
      hybrid_consumption: 5,
    });
    expect(await getFuelSettingsForMonth('2026-01')).toMatchObject({ fuel_price: 8 });
  });

  it("records only real changes in a trip's history, with old and new values", async () => {
    const { id } = await addFuelRecord(
      trip({ vehicle_type: 'taxi' as 'fuel', toll_fee: 20, toll_photos: ['a.jpg'] }),
    );
    expect(await getFuelRecords()).toMatchObject([
      { id, vehicle_type: 'fuel', fuel_cost: null, business_trip: 0 },
    ]);
    await updateFuelRecord(id, { mileage: 15.5, toll_fee: '' as unknown as null, updated_by: '李娜' });
    await updateFuelRecord(id, {
      photo_uri: 'b.jpg',
      mileage: '15.5' as unknown as number,
      fuel_cost: 0,
      note: '',
      destination: null,
    });
    await updateFuelRecord(id, { vehicle_type: 'hybrid', note: '机场', record_date: '2026-03-02' });
    await updateFuelRecord('unknown', { mileage: 1 });
    const [record] = await getFuelRecords('2026-03-02', '2026-03-02');
    expect(record).toMatchObject({
      mileage: 15.5,
      toll_fee: null,
      toll_photos: ['a.jpg'],
      photo_uri: 'b.jpg',
    });
    expect(record!.change_history).toMatchObject([
      { action: 'create', user: '王磊', changes: '创建记录' },
      {
        action: 'edit',
        user: '李娜',
        changes: '里程: 12 → 15.5, 收费站费用: 20 → 0',
        before: { mileage: 12, toll_fee: 20 },
        after: { mileage: 15.5, toll_fee: null },
      },
      { changes: '修改记录' },
      { changes: '备注: "" → "机场", 日期: 2026-03-01 → 2026-03-02, 车辆类型: 油车 → 插混' },
    ]);
    expect(record!.change_history![2]).not.toHaveProperty('before');
    expect(await getAllChangeHistory()).toHaveLength(4);
  });

  it('keeps a copy of a deleted trip and restores such copies from a backup', async () => {
    const { id } = await addFuelRecord(trip({ toll_photos: ['a.jpg'] }));
    sqliteFaults.fail = (sql) => sql.startsWith('DELETE');
    await expect(deleteFuelRecord(id)).rejects.toThrow();
    sqliteFaults.fail = null;
    expect(await getDeletedFuelRecords()).toEqual([]);
    await deleteFuelRecord(id, '李娜');
    await deleteFuelRecord('unknown');
    const deleted = await getDeletedFuelRecords();
    expect(deleted).toMatchObject([
      {
        id,
        mileage: 12,
        deleted_by: '李娜',
        toll_photos: ['a.jpg'],
        change_history: [{}, { changes: '删除记录' }],
      },
    ]);
    await saveDeletedFuelRecords([...deleted, { id: 'b', deleted_at: '2026-01-01', deleted_by: '我' }]);
    expect(await getDeletedFuelRecords()).toEqual([
      ...deleted,
      { id: 'b', deleted_at: '2026-01-01', deleted_by: '管理员' },
    ]);
    expect(await getFuelRecords()).toEqual([]);
  });

  it('restores trips completely or not at all, and survives one corrupt trip history', async () => {
    const record: FuelRecord = {
      ...trip({ vehicle_type: 'ev', business_trip: true, highway_mileage: 0 }),
      id: 'a',
      created_at: '2026-03-01T02:00:00.000Z',
      updated_at: '2026-03-05 08:00:00',
      updated_by: '李娜',
    };
    await saveFuelRecords([record, { ...record, id: 'b', created_at: '2026-03-01', vehicle_type: 'hybrid' }]);
    await saveFuelDrivers([{ id: '1', name: '王磊' }]);
    await expect(saveFuelRecords([{ ...record, mileage: null as unknown as number }])).rejects.toThrow();
    sqliteFile('fuel-cost.db').exec("UPDATE fuel_records SET change_history = '[{' WHERE id = 'a'");
    expect(await readFuelRecords()).toMatchObject([
      {
        id: 'a',
        updated_at: '2026-03-05 08:00:00',
        updated_by: '李娜',
        highway_mileage: 0,
        change_history: undefined,
      },
      { id: 'b', vehicle_type: 'hybrid' },
    ]);
    await updateFuelRecord('a', { mileage: 100 });
    expect((await readFuelRecords())[0]!.change_history).toHaveLength(1);
    expect(await getFuelSummary()).toMatchObject({ mileage: 112, ev: { mileage: 100, cost: 9 } });
    expect(await getFuelDrivers()).toMatchObject([{ id: '1', name: '王磊' }]);
  });

  it('adds missing columns to an old database and keeps its rows', async () => {
    vi.resetModules();
    const platform = await import('@/platform/sqlite/index.node');
    (await import('@/platform/keyValue/index.node')).storedEntries.set('app_mode', 'offline');
    platform.sqliteFile('fuel-cost.db').exec(`
      CREATE TABLE fuel_settings (id INTEGER PRIMARY KEY AUTOINCREMENT, fuel_consumption REAL NOT NULL DEFAULT 8.0,
        fuel_price REAL NOT NULL DEFAULT 7.5, split_count INTEGER NOT NULL DEFAULT 2);
      INSERT INTO fuel_settings (fuel_price) VALUES (8.1);
      CREATE TABLE fuel_records (id TEXT PRIMARY KEY, record_date TEXT NOT NULL, driver_id TEXT NOT NULL,
        mileage REAL NOT NULL);
      INSERT INTO fuel_records VALUES ('a', '2026-03-01', 'gone', 12);
    `);
    const fuel = await import('./index');
    expect(await fuel.getFuelSettings()).toEqual({ ...DEFAULT_FUEL_SETTINGS, fuel_price: 8.1 });
    expect(await fuel.readFuelRecords()).toMatchObject([
      { id: 'a', mileage: 12, vehicle_type: 'fuel', toll_photos: [] },
    ]);
  });
});

describe('on the backend', () => {
  beforeEach(() => signInOnPhone(company, SALESMAN));

  it('creates, changes and deletes trips and drivers', async () => {
    const { id: driver_id } = await addFuelDriver('李娜');
    await updateFuelDriver(driver_id, '李娜娜');
    expect(await getFuelDrivers()).toContainEqual({
      id: driver_id,
      name: '李娜娜',
      groupId: expect.any(String),
    });
    const added = await addFuelRecord(
      trip({ driver_id, mileage: 100, business_trip: true, highway_mileage: 0 }),
    );
    expect(added).toMatchObject({ mileage: 100, highway_mileage: 0, fuel_cost: 60, business_trip: true });
    await updateFuelRecord(added.id, { toll_fee: 20, note: '机场' });
    const find = async () =>
      (await getFuelRecords('2026-03-01', '2026-03-01')).find(({ id }) => id === added.id);
    expect(await find()).toMatchObject({ mileage: 100, toll_fee: 20, note: '机场', driver_id });
    expect((await getAllChangeHistory())[0]).toMatchObject({ recordId: added.id, action: 'edit' });
    await saveFuelRecords([]);
    await deleteFuelRecord(added.id);
    await deleteFuelDriver(driver_id);
    expect(await find()).toBeUndefined();
  });

  it('recognises a sent trip even if the backend has added a time to its day', async () => {
    const stored = await addFuelRecord(trip());
    const isSentOn = (record_date: string) => matchesSentTrip({ ...stored, record_date }, trip());
    expect([isSentOn('2026-03-01T00:00:00'), isSentOn('2026-03-02T00:00:00')]).toEqual([true, false]);
  });

  it('reads a long list completely while a trip is deleted, and shows the rest if a page is refused', async () => {
    const path = '/api/v1/fuel-cost/records';
    const person = company.as(SALESMAN);
    const make = () => person.post(path, trip({ driver_id: '' }));
    const { total } = (await person.get(path)).data as { total: number };
    await Promise.all(Array.from({ length: 501 - total }, make));
    const [newest] = await readFuelRecords();
    let isAsked = false;
    const release = company.faults.hold((request) => request.query.page === '2' && (isAsked = true));
    const reading = readFuelRecords();
    await eventually(() => expect(isAsked).toBe(true));
    await company.as(ADMIN).delete(`${path}/${newest!.id}`);
    release();
    const ids = new Set((await reading).map(({ id }) => id));
    expect((await readFuelRecords()).filter(({ id }) => !ids.has(id))).toEqual([]);
    await make();
    company.faults.answer(({ query }) => query.page === '2', 500);
    expect(await getFuelRecords()).toHaveLength(500);
  });

  it('reports why a request was refused or that an administrator must approve it', async () => {
    await expect(updateFuelSettings({ fuel_price: 8 })).rejects.toThrow('只有管理员可以修改油费设置');
    company.faults.answer('DELETE /api/v1/fuel-cost/records', 200, {
      code: 200,
      data: { pendingApproval: true },
    });
    await expect(deleteFuelRecord('a')).rejects.toThrow('删除申请已提交，等待管理员审批');
    company.faults.answer('POST /api/v1/fuel-cost', 500, {});
    await expect(addFuelDriver('a')).rejects.toThrow('添加司机失败（HTTP 500）');
    await expect(addFuelRecord(trip())).rejects.toThrow('添加油费记录失败（HTTP 500）');
  });

  it('shows settings and drivers from the phone when offline, but no trips', async () => {
    await setAppMode('offline');
    await updateFuelSettings({ fuel_price: 9 });
    await addFuelDriver('本机');
    await setAppMode('network');
    company.faults.refuse(/fuel-cost/);
    expect(await getFuelSettings()).toMatchObject({ fuel_price: 9 });
    expect(await getFuelDrivers()).toMatchObject([{ name: '本机' }]);
    expect(await getFuelRecords()).toEqual([]);
    await expect(readFuelRecords()).rejects.toThrow('网络请求失败');
  });
});
