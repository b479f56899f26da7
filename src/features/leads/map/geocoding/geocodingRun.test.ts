import { people } from '~server/company/seed/people';
import { expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { keyValue } from '@/platform/keyValue';
import {
  addLocalOutcallCustomer,
  getLocalOutcallCustomers,
  saveLocalOutcallCustomers,
  updateLocalOutcallCustomer,
} from '@/records/leads';

import { toMapLead } from '../mapLead';
import { geoStatusLabel, openAddressCache } from './addressCache';
import { geocodeLeads } from './geocodingRun';

const company = await companyForTests({ seed: true });
const outside = await outsideForTests();
const GEOCODER = 'GET /v3/geocode/geo';
const CACHE = 'geocode_cache_v1';

async function keep(addresses: string[]): Promise<void> {
  await setAppMode('offline');
  await saveLocalOutcallCustomers(
    addresses.map((address, at) => ({ id: `l${at}`, name: `线索${at}`, address })),
  );
}
const streets = (count: number) => Array.from({ length: count }, (_, at) => `喀什市人民路${at + 1}号`);

/** Returns the IDs that were reported. */
async function run(): Promise<string[]> {
  const reported: string[] = [];
  const leads = (await getLocalOutcallCustomers()).map(toMapLead);
  await geocodeLeads(leads, (found) => reported.push(...found.keys()));
  return reported;
}
const placedCount = async () => (await getLocalOutcallCustomers()).filter(({ latitude }) => latitude).length;

it('saves positions, writes the cache once per batch and looks up no address twice', async () => {
  const addresses = [...streets(18), 'constructor', '12'];
  await keep(addresses);
  await keyValue.set(CACHE, '{"torn');
  const stores = vi.spyOn(keyValue, 'set');
  expect(await run()).toHaveLength(18);
  expect(await placedCount()).toBe(18);
  expect(stores.mock.calls.filter(([key]) => key === CACHE)).toHaveLength(3);
  stores.mockRestore();

  await keep(addresses.map((address) => ` ${address} `));
  resetMemoryCaches();
  expect(await run()).toHaveLength(18);
  expect(await placedCount()).toBe(18);
  expect(outside.requests).toHaveLength(20);
  const cache = await openAddressCache();
  const labels = [addresses[0], 'constructor', 'toString'].map((key) =>
    geoStatusLabel(cache.getGeoCache(key)),
  );
  expect(labels).toEqual(['解析成功', '解析失败', '未解析']);
});

it.each([
  ["can't be reached", () => outside.faults.refuse(GEOCODER), 8],
  ['returns no position', () => outside.faults.answer(GEOCODER, 200, { status: '1', geocodes: [{}] }), 8],
  ['returns an error', () => outside.faults.answer(GEOCODER, 200, { status: '0' }), 8],
])('looks up all addresses again on the next run if the geocoder %s', async (_, fail, asked) => {
  await keep(streets(20));
  fail();
  expect(await run()).toEqual([]);
  expect(new Set(outside.requests.map(({ query }) => query.address)).size).toBe(asked);
  expect(await placedCount()).toBe(0);
  outside.faults.clear();
  expect(await run()).toHaveLength(20);
});

it('writes nothing after the session has ended', async () => {
  await keep(streets(20));
  const release = outside.faults.hold(GEOCODER);
  const running = run();
  await eventually(() => expect(outside.requests.length).toBeGreaterThan(0));
  resetMemoryCaches();
  release();
  expect(await running).toEqual([]);
  expect(outside.requests).toHaveLength(8);
  expect([await placedCount(), await keyValue.get(CACHE)]).toEqual([0, null]);
});

it("doesn't overwrite an address or position that was changed during the lookup", async () => {
  await keep(streets(3));
  const release = outside.faults.hold(GEOCODER);
  const running = run();
  await eventually(() => expect(outside.requests).toHaveLength(3));
  await updateLocalOutcallCustomer('l0', { address: '和田市北京路1号' });
  await updateLocalOutcallCustomer('l1', { latitude: 37, longitude: 79 });
  release();
  await running;
  const latitudes = (await getLocalOutcallCustomers()).map(({ id, latitude }) => [id, latitude]);
  expect(Object.fromEntries(latitudes)).toEqual({ l0: null, l1: 37, l2: expect.any(Number) });
});

it('uploads each position once, but not those of private leads', async () => {
  company.db.run('DELETE FROM leads');
  await signInOnPhone(company, people.wangLei);
  await addLocalOutcallCustomer({ name: '公开', address: '喀什市人民路1号' });
  await addLocalOutcallCustomer({ name: '私有', address: '喀什市人民路2号', visibility: 'self' });
  await run();
  expect(await placedCount()).toBe(2);
  expect(company.requests.filter(({ method }) => method === 'PUT')).toHaveLength(1);
});

it('locates the same street name in two different counties', async () => {
  await setAppMode('offline');
  const lead = { name: '线索', address: '解放路12号' };
  await saveLocalOutcallCustomers([
    { ...lead, id: 'l0', region: '疏勒县' },
    { ...lead, id: 'l1', region: '莎车县' },
  ]);
  await run();
  const longitudes = (await getLocalOutcallCustomers()).map(({ longitude }) => Math.round(Number(longitude)));
  expect(longitudes.sort()).toEqual([76, 77]);
});
