import { people } from '~server/company/seed/people';
import { expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { clearNetSession } from '@/core/session/netToken';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import {
  addLocalCustomer,
  flushPendingCustomerOps,
  getLocalCustomer,
  updateLocalCustomer,
} from '@/records/customers';

import { placeCustomer, placePendingCustomers, updatePositionFromAddress } from './placing';

const company = await companyForTests();
const outside = await outsideForTests();

const ADDRESS = '喀什地区喀什市人民东路12号';
const MAST = { latitude: 39.3, longitude: 76.1, reach: 1600, formerAddress: '' };

/** Saves a customer without network and, by default, without a position. */
async function savedWithoutSignal(found = {}) {
  company.faults.refuse(/./);
  outside.faults.refuse(/geocode/);
  const { id } = await addLocalCustomer({ shop_sign_name: '慢线旅馆', address: ADDRESS });
  await placeCustomer(id, { address: ADDRESS, latitude: null, longitude: null, ...found });
  return id;
}

it.each<[string, (id: string) => unknown, latitude: unknown]>([
  ['gets its position once there is signal', () => {}, expect.closeTo(39.47, 1)],
  [
    'keeps a position set in the meantime',
    (id) => updateLocalCustomer(id, { latitude: 38, longitude: 75 }),
    38,
  ],
  [
    'gets no position for an address corrected since',
    (id) => updateLocalCustomer(id, { address: '1号' }),
    null,
  ],
])(
  'an offline customer saved without signal %s, even after an app restart',
  async (_, meanwhile, latitude) => {
    await setAppMode('offline');
    const id = await savedWithoutSignal();
    await meanwhile(id);
    await placePendingCustomers();
    expect(storedEntries.get('unplaced_customers')).not.toContain('人民东路');
    outside.faults.clear();
    resetMemoryCaches();
    await placePendingCustomers();
    expect((await getLocalCustomer(id))!.latitude ?? null).toEqual(latitude);
    expect(storedEntries.get('unplaced_customers')).toBe('[]');
  },
);

it('keeps a rough position when the customer is saved again before there is signal', async () => {
  await setAppMode('offline');
  const village = '疏勒县塔孜洪乡无名村';
  const { id } = await addLocalCustomer({ shop_sign_name: '慢线旅馆', address: village });
  outside.faults.refuse(/geocode/);
  await placeCustomer(id, { address: village, ...MAST });
  await updateLocalCustomer(id, { address: `${village}3组` });
  await placeCustomer(id, {
    address: `${village}3组`,
    latitude: null,
    longitude: null,
    formerAddress: village,
  });
  outside.faults.clear();
  outside.faults.answer(/geocode.geo/, 200, { status: '1', geocodes: [] });
  await placePendingCustomers();
  expect((await getLocalCustomer(id))!.latitude).toBe(MAST.latitude);
});

it.each([
  ['the village name is corrected', ['疏勒县塔孜洪乡5村']],
  ['the address is extended, then restored', [`${ADDRESS}2楼`, ADDRESS]],
])('a customer located at the door while waiting for signal stays there when %s', async (_, addresses) => {
  await setAppMode('offline');
  const id = await savedWithoutSignal(MAST);
  const door = { latitude: 39.385, longitude: 76.05 };
  let formerAddress = ADDRESS;
  for (const address of addresses) {
    await updateLocalCustomer(id, { address });
    await placeCustomer(id, { address, ...door, formerAddress });
    formerAddress = address;
  }
  outside.faults.clear();
  const village = { location: '76.05,39.39', level: '村庄' };
  outside.faults.answer(/geocode.geo/, 200, { status: '1', geocodes: [village] });
  await placePendingCustomers();
  expect((await getLocalCustomer(id))!.latitude).toBe(door.latitude);
});

it('a customer saved without signal gets a position once the save reaches the backend', async () => {
  await signInOnPhone(company, people.wangLei);
  const id = await savedWithoutSignal();
  outside.faults.clear();
  await placePendingCustomers();
  company.faults.clear();
  await flushPendingCustomerOps();
  await eventually(async () => expect((await getLocalCustomer(id))!.latitude).toBeCloseTo(39.47, 1));
});

it('looks up no pending addresses after a sign-out', async () => {
  await signInOnPhone(company, people.wangLei);
  await savedWithoutSignal();
  await clearNetSession();
  outside.faults.clear();
  outside.requests.length = 0;
  await placePendingCustomers();
  expect(outside.requests).toEqual([]);
});

it('customers looked up just before their saves arrive still get their positions', async () => {
  await signInOnPhone(company, people.wangLei);
  const ids = [await savedWithoutSignal(), await savedWithoutSignal()];
  outside.faults.clear();
  company.faults.clear();
  let asked = 0;
  const release = outside.faults.hold(() => ++asked === 2);
  const placing = placePendingCustomers();
  await eventually(async () => expect(asked).toBe(2));
  await flushPendingCustomerOps();
  release();
  await placing;
  for (const id of ids)
    await eventually(async () => expect((await getLocalCustomer(id))!.latitude).toBeCloseTo(39.47, 1));
});

it("keeps a photo's position from a draft, even if its accuracy is unknown", async () => {
  const road = { location: '76,39.41', level: '道路' };
  outside.faults.answer(/geocode.geo/, 200, { status: '1', geocodes: [road] });
  const place = { address: ADDRESS, latitude: 39.4, longitude: 76, reach: null, formerAddress: '' };
  const write = vi.fn();
  expect(await updatePositionFromAddress(place, async () => place, write)).toBe(true);
  expect(write).not.toHaveBeenCalled();
});

it("a pending address that can't be decrypted doesn't block other customers", async () => {
  await setAppMode('offline');
  await savedWithoutSignal();
  const waiting = storedEntries.get('unplaced_customers')!;
  storedEntries.set('unplaced_customers', waiting.replace(/enc:v1:[^"]*/, 'enc:v1:AA==:AA=='));
  resetMemoryCaches();
  outside.faults.clear();
  const { id } = await addLocalCustomer({ shop_sign_name: '昆仑酒店', address: ADDRESS });
  await placeCustomer(id, { address: ADDRESS, latitude: null, longitude: null });
  expect((await getLocalCustomer(id))!.latitude).toBeCloseTo(39.47, 1);
});

it('stores no position for an address that was changed during the lookup', async () => {
  await signInOnPhone(company, people.wangLei);
  const write = vi.fn();
  const read = async () => ({ address: '喀什地区喀什市解放北路1号' });
  await updatePositionFromAddress({ address: '喀什地区喀什市人民东路12号' }, read, write);
  expect(write).not.toHaveBeenCalled();
});

const TOWNSHIP = '疏勒县塔孜洪乡';
const OTHER_VILLAGE = `${TOWNSHIP}6村`;

it.each([
  ['placed in the middle of the township moves to the added village', TOWNSHIP, 39.38, 39.38, [39.39]],
  ['moved by a colleague meanwhile stays', TOWNSHIP, 39.38, 39.4, []],
  ['located at the door stays, wherever the added village is', TOWNSHIP, 39.36, 39.36, []],
  ['located at the door stays when the village name is corrected', OTHER_VILLAGE, 39.385, null, [39.385]],
  ['placed in the wrong village moves to the right one', OTHER_VILLAGE, 39.38, null, [39.39]],
  ['located far from the right village moves there', OTHER_VILLAGE, 39.3, null, [39.39]],
  ["placed at the salesperson's home moves to the first address", '', 39.6, 39.6, [39.39]],
  ['located at the door stays when the first address is entered', '', 39.385, 39.385, []],
])('after an address change, a customer %s', async (_, formerAddress, stored, present, moves) => {
  const address = `${TOWNSHIP}5村`;
  const geocoded = (location: string, level: string) => ({ status: '1', geocodes: [{ location, level }] });
  const isFormer = ({ query }: { query: { address?: string } }) => query.address === formerAddress;
  outside.faults.answer(isFormer, 200, geocoded('76.05,39.38', '乡镇'));
  outside.faults.answer(/geocode.geo/, 200, geocoded('76.05,39.39', '村庄'));
  const written: number[] = [];
  const place = { address, latitude: stored, longitude: 76.05, formerAddress };
  await updatePositionFromAddress(
    place,
    async () => ({ ...place, latitude: present }),
    async ({ latitude }) => written.push(latitude),
  );
  expect(written).toEqual(moves);
});

it.each([
  ['a street without a town', '人民东路12号'],
  ['a house that the map platform puts 400 m away', '莎车县人民东路12号'],
])('a customer located at the door stays there when %s is entered', async (_, address) => {
  const answer = { status: '1', geocodes: [{ location: '77.2,38.4036', level: '门牌号' }] };
  outside.faults.answer(/geocode.geo/, 200, answer);
  const place = { address, region: '喀什地区', latitude: 38.4, longitude: 77.2, formerAddress: '' };
  const write = vi.fn();
  expect(await updatePositionFromAddress(place, async () => place, write)).toBe(true);
  expect(write).not.toHaveBeenCalled();
});
