import { afterAll, expect, it } from 'vitest';

import { startCompany } from '../../testing';
import { people } from '../seed/people';

const company = await startCompany();
afterAll(() => company.stop());

const API = '/api/v1/temp-route';

it('shows an ad-hoc list only within its scope, and refuses geocoding or deletion from outside', async () => {
  const [wangLei, liNa, sunTao] = [people.wangLei, people.liNa, people.sunTao].map((id) => company.as(id));
  const { rows } = (await wangLei!.get(`${API}/list`)).data;
  const { id } = rows.at(-1);

  expect((await sunTao!.get(`${API}/list`)).data).toEqual({ rows: [], scope: 'own_group' });
  expect((await sunTao!.post(`${API}/resolve`, { ids: [id] })).data).toEqual({ ok: 0, failed: 0 });
  expect((await sunTao!.delete(`${API}/${id}`)).status).toBe(404);
  expect((await liNa!.delete(`${API}/${id}`)).status).toBe(403);
  expect((await wangLei!.post(`${API}/batch`, { rows: [{ companyName: '甲' }, {}] })).status).toBe(400);
  expect((await liNa!.get(`${API}/list`)).data.rows).toEqual(rows);
});

it('adds a missing position without changing anything else about a customer', async () => {
  const admin = company.as(people.admin);
  const list = async (): Promise<{ lat?: number }[]> =>
    (await admin.get('/api/v1/customers?pageSize=200')).data.list;
  const before = await list();
  company.clock.advance(60_000);

  expect((await admin.post('/api/v1/map/geocode-backfill', { limit: 1 })).data.filled).toBe(1);
  const after = await list();
  expect(after.filter(({ lat }) => lat)).toHaveLength(before.filter(({ lat }) => lat).length + 1);
  const placeless = (rows: object[]) => rows.map((row) => ({ ...row, lat: null, lng: null }));
  expect(placeless(after)).toEqual(placeless(before));
});
