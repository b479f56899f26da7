import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';
import { people } from '../seed/people';
import { costsOf, defaultParameters } from './costs';

describe('trip costs', () => {
  it.each([
    [{ vehicleType: 'fuel', mileage: 100 }, 60, 30],
    [{ vehicleType: 'ev', mileage: 55 }, 4.95, 2.48],
    [{ vehicleType: 'hybrid', mileage: 100 }, 30, 15],
    [{ vehicleType: 'fuel', mileage: 300, highwayMileage: 200, businessTrip: true }, 60, 30],
    [{ vehicleType: 'fuel', mileage: 100, highwayMileage: 200, businessTrip: true }, 0, 0],
    [{ vehicleType: 'fuel', mileage: 300, highwayMileage: 200, businessTrip: false }, 180, 90],
  ])('%o', (record, fuelCost, perPersonCost) => {
    expect(costsOf(record, defaultParameters)).toEqual({ fuelCost, perPersonCost });
  });

  it('are not shared when the split count is 0', () => {
    expect(costsOf({ mileage: 100 }, { ...defaultParameters, splitCount: 0 }).perPersonCost).toBe(60);
  });
});

let company: TestCompany;
let wangLei: ReturnType<TestCompany['as']>;
beforeAll(async () => {
  company = await startCompany({ now: '2026-03-06T10:00:00+08:00' });
  wangLei = company.as(people.wangLei);
});
afterAll(() => company.stop());
beforeEach(() => {
  for (const table of ['driving_records', 'driving_history', 'drivers'])
    company.db.run(`DELETE FROM ${table}`);
});

const API = '/api/v1/fuel-cost';
const journey = { record_date: '2026-03-05', driver_name: '艾力', vehicle_type: 'fuel', mileage: 100 };

it("recalculates a trip's cost on every save with the current settings, and logs the changes", async () => {
  const { data: record } = await wangLei.post(`${API}/records`, { ...journey, fuel_cost: 999 });
  expect(record).toMatchObject({ fuel_cost: 60, fuelCost: 60, created_by: people.wangLei, updatedBy: null });

  expect((await wangLei.put(`${API}/settings`, { fuel_price: 8 })).body).toMatchObject({
    code: 403,
    msg: '只有管理员可以修改油费设置',
  });
  const { data: settings } = await company.as(people.admin).put(`${API}/settings`, { fuel_price: 8 });
  expect(settings).toMatchObject({ fuelPrice: 8, fuel_consumption: 8 });

  company.clock.advance(1000);
  const edit = { vehicle_type: 'hybrid', note: '下乡', mileage: '50' };
  expect((await wangLei.put(`${API}/records/${record.id}`, edit)).data).toMatchObject({
    driver_name: '艾力',
    record_date: '2026-03-05',
    fuel_cost: 16,
    per_person_cost: 8,
    updated_by: people.wangLei,
  });
  const { list } = (await wangLei.get(`${API}/history?pageSize=200`)).data;
  expect(list).toMatchObject([
    {
      recordId: record.id,
      action: 'edit',
      user: '王磊',
      changes: '油费: 60 → 16, 里程: 100 → 50, 备注: "" → "下乡", 车辆类型: 油车 → 插混',
      before: { mileage: 100 },
      after: { mileage: 50 },
    },
    { action: 'create', changes: '创建记录' },
  ]);
  await company.as(people.admin).put(`${API}/settings`, { fuel_price: 7.5 });
});

it('lists trips by scope and date range, newest first', async () => {
  for (const day of ['2026-03-01', '2026-03-05', '2026-02-28']) {
    await wangLei.post(`${API}/records`, { ...journey, record_date: day });
  }
  await company.as(people.sunTao).post(`${API}/records`, journey);
  const { records, total } = (await wangLei.get(`${API}/records?start_date=2026-03-01&end_date=2026-03-31`))
    .data;
  expect(records.map((record: { recordDate: string }) => record.recordDate)).toEqual([
    '2026-03-05',
    '2026-03-01',
  ]);
  expect(total).toBe(2);
  expect((await company.as(people.liNa).get(`${API}/records`)).data.total).toBe(0);
});

it('deletes a trip at once, or requests approval where required', async () => {
  const add = async () => (await wangLei.post(`${API}/records`, journey)).data.id as string;
  const [first, second] = [await add(), await add()];
  expect((await wangLei.delete(`${API}/records/${first}`)).data).toBeNull();

  company.setSetting('fuel_delete_approval', true);
  const asked = () => company.db.all("SELECT id FROM messages WHERE title = '油费记录删除申请'").length;
  expect((await wangLei.delete(`${API}/records/${second}`)).data).toEqual({ pendingApproval: true });
  const messages = asked();
  expect(messages).toBeGreaterThan(0);
  await wangLei.delete(`${API}/records/${second}`);
  expect(asked()).toBe(messages);
  expect((await wangLei.get(`${API}/records`)).data.total).toBe(1);

  company.confirmDrivingDeletion(second);
  expect((await wangLei.get(`${API}/records`)).data.total).toBe(0);
  company.setSetting('fuel_delete_approval', false);
});

it('shares drivers within a team, and keeps the name of a deleted driver in trips', async () => {
  const { data: driver } = await wangLei.post(`${API}/drivers`, { name: ' 艾力 ' });
  const names = async (phone: string) =>
    (await company.as(phone).get(`${API}/drivers`)).data.map(({ name }: { name: string }) => name);
  expect(driver).toMatchObject({ name: '艾力', groupId: 'group-kashgar-city' });
  expect(await names(people.liNa)).toEqual(['艾力']);
  expect(await names(people.sunTao)).toEqual([]);
  expect(await names(people.wuJing)).toEqual(['艾力']);

  await wangLei.post(`${API}/records`, { ...journey, driver_id: driver.id });
  expect((await company.as(people.liNa).delete(`${API}/drivers/${driver.id}`)).status).toBe(403);
  expect((await wangLei.delete(`${API}/drivers/${driver.id}`)).status).toBe(200);
  expect((await wangLei.get(`${API}/records`)).data.records[0].driverName).toBe('艾力');
});
