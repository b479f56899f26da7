import { people } from '~server/company/seed/people';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';

import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { delay } from '@/core/lib/async';
import { todayKeyPlus } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { type StoredUser, currentUser } from '@/core/session/signedIn';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { keyValue } from '@/platform/keyValue';
import { installNativeLocation, locationReceiver } from '@/platform/nativeLocation/index.node';
import {
  addLocalCustomer,
  clearCustomersCache,
  saveDraftCustomer,
  saveLocalCustomers,
  updateLocalCustomer,
} from '@/records/customers';
import { onDataOutdated } from '@/records/upkeep/autoCustomerSync';
import { registerToastListener } from '@/ui/feedback/toast';

import type { PageMessage } from '../page/bridge';
import { CustomerMap } from './CustomerMap';
import { NO_CONDITIONS } from './filters/conditions';
import { offeredScopes } from './filters/scopes';

const company = await companyForTests();
afterEach(() => {
  vi.useRealTimers();
  company.setSetting('map_customer', 'all');
});

const loaded = (map: CustomerMap) => eventually(() => expect(map.rows.current().isLoading).toBe(false));

async function open(phone?: string): Promise<CustomerMap> {
  if (phone) {
    await signInOnPhone(company, phone);
    await currentUser.write({ ...(await getNetUser()) } as StoredUser);
  }
  const map = new CustomerMap();
  map.setFocus(true);
  await map.start();
  await loaded(map);
  return map;
}

async function openOffline(...customers: object[]): Promise<CustomerMap> {
  await setAppMode('offline');
  const near = { address: '人民路', latitude: 39.47, longitude: 75.99 };
  await saveLocalCustomers(
    customers.map((more, at) => ({ id: `local_${at}`, name: `客户${at}`, ...near, ...more })),
  );
  return open();
}

const comeBack = (map: CustomerMap) => [false, true].forEach((hasFocus) => map.setFocus(hasFocus));

it.each([
  [{}, '0 1 2'],
  [{ distance: 'all', sortsByDistance: true }, '0 2 1 3'],
  [{ status: '__other__' }, '1'],
  [{ status: '待跟进' }, ''],
  [{ expiry: 'expired' }, '0 1'],
  [{ expiry: '7' }, '0'],
  [{ renewal: '90' }, '2'],
])('the filters %o keep customers %s', async (conditions, kept) => {
  const map = await openOffline(
    { contract_expiry_date: todayKeyPlus(0), renewal_date: '明年' },
    { contract_expiry_date: todayKeyPlus(-1), status: '跟进中', latitude: 39.49 },
    { contract_expiry_date: todayKeyPlus(8), renewalDate: todayKeyPlus(90) },
    { latitude: 39.6 },
  );
  map.applyConditions(conditions);
  expect(
    map
      .current()
      .plotted.map(({ id }) => id.at(-1))
      .join(' '),
  ).toBe(kept);
});

it('sends the page only what changed, and shows edits made on another screen', async () => {
  const map = await openOffline({}, {});
  const sent: PageMessage[] = [];
  map.page.send = (message) => sent.push(message);
  map.handleFindNearby();
  map.applyConditions(NO_CONDITIONS);
  await map.openCard('local_1');
  comeBack(map);
  expect(map.rows.current().isLoading).toBe(false);
  expect(sent.map(({ type }) => type)).toEqual(['updateSelection', 'showSelection']);

  await updateLocalCustomer('local_1', { name: '新名字' });
  comeBack(map);
  await loaded(map);
  expect(map.current().card?.name).toBe('新名字');
  expect(sent.at(-1)).toMatchObject({ type: 'updateMarkers', customers: [{}, { name: '新名字' }] });
});

it.each([
  [people.wangLei, 'all', 'all', 'all mygroup group team', 4],
  [people.kashgarOwner, 'team', 'team', 'mygroup group team', 2],
  [people.wangLei, 'own_group', 'group', 'mygroup group', 1],
] as const)(
  'user %s with the maximum scope %s starts with the scope %s',
  async (phone, cap, scope, offered, groupCount) => {
    company.setSetting('map_customer', cap);
    const map = await open(phone);
    expect(map.rows.current().selection.scope).toBe(scope);
    expect(offeredScopes(map.rows.current()).join(' ')).toBe(offered);
    expect(
      new Set(
        map
          .current()
          .markers.map(({ groupId }) => groupId)
          .filter(Boolean),
      ).size,
    ).toBe(groupCount);
    expect(await keyValue.get('customer_map_filter')).toEqual(
      cap === 'all' ? null : expect.stringContaining(scope),
    );
  },
);

it('applies the maximum scope even when the settings arrive late', async () => {
  company.setSetting('map_customer', 'team');
  company.faults.delay('GET /settings', SCREEN_TIMEOUT_MS + 300);
  const map = await open(people.admin);
  const teams = () => new Set(map.current().markers.map(({ teamId }) => teamId));
  await eventually(() => expect([map.rows.current().selection.scope, teams().size]).toEqual(['team', 1]));
});

it.each([
  ["can't be reached", () => company.faults.refuse('GET /api/v1/customers')],
  ['fails', () => company.faults.answer('GET /api/v1/customers', 500)],
])('keeps its customers and marks them as incomplete when the backend %s', async (_, breakDown) => {
  const map = await open(people.wangLei);
  const { markers } = map.current();
  breakDown();
  clearCustomersCache();
  comeBack(map);
  await loaded(map);
  expect(map.current().markers).toEqual(markers);
  expect(map.rows.current().isWhole).toBe(false);
});

it('reports incomplete data when no customers could be read yet', async () => {
  company.faults.refuse('GET /api/v1/customers');
  const map = await open(people.wangLei);
  expect(map.rows.current()).toMatchObject({ isWhole: false, mapCustomers: [] });
});

it('shows follow-ups that arrive after the first second', async () => {
  const release = company.faults.hold('POST /api/v1/customer-timeline');
  const map = await open(people.wangLei);
  onTestFinished(onDataOutdated(map.renew));
  await delay(SCREEN_TIMEOUT_MS);
  release();
  await eventually(() => expect(map.current().snapshot).not.toEqual({}));
});

it('shows a customer without a position once the backend has located it', async () => {
  await company.as(people.wangLei).post('/api/v1/customers', { shopSignName: '新店', address: '喀什市某路' });
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
  const map = await open(people.wangLei);
  const names = () => map.current().markers.map(({ name }) => name);
  expect(names()).not.toContain('新店');
  await eventually(() => {
    vi.advanceTimersByTime(1000);
    expect(names()).toContain('新店');
  });
});

it("while the backend is down, shows only the user's own drafts and pending customers", async () => {
  const place = { address: '人民路', latitude: 39.47, longitude: 75.99 };
  await openOffline({}, { status: '暂存' }, { address: '' });
  await setAppMode('network');
  await signInOnPhone(company, people.wangLei);
  await saveDraftCustomer({ shop_sign_name: '王磊的草稿', ...place });
  await signInOnPhone(company, people.liNa);
  company.faults.refuse(/customers/);
  await saveDraftCustomer({ shop_sign_name: '草稿', ...place });
  await saveDraftCustomer({ shop_sign_name: '没地址的草稿' });
  await addLocalCustomer({ shop_sign_name: '待上传', ...place });
  const map = await open(people.liNa);
  expect(map.current().markers.map(({ name }) => name)).toEqual(['待上传', '草稿']);
  expect(map.rows.current().noAddrRows).toMatchObject([
    { name: '没地址的草稿', source: '本机', isDraft: true },
  ]);
});

it("filters by distance only once the user's position is known", async () => {
  installNativeLocation(false);
  const toasts: unknown[] = [];
  registerToastListener(({ title }) => toasts.push(title));
  const map = await openOffline({}, { latitude: 41.2, longitude: 80.3 });
  expect(map.current()).toMatchObject({ location: null, isLocated: true, plotted: { length: 2 } });
  await map.locate();
  expect(toasts).toEqual(['定位失败']);

  installNativeLocation(true);
  await map.locate();
  expect(map.current()).toMatchObject({ location: { lat: expect.any(Number) }, plotted: { length: 1 } });
});

it("shows the user's position even when locating takes long", async () => {
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true });
  installNativeLocation(false);
  const map = await openOffline({});
  await vi.advanceTimersByTimeAsync(12_000);
  installNativeLocation(true);
  const { answer } = locationReceiver;
  locationReceiver.answer = (request) => (vi.advanceTimersByTime(9_000), answer(request));
  await map.locate();
  expect(map.current().location).not.toBeNull();
});
