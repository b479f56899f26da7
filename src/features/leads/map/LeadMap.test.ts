import { groups, people } from '~server/company/seed/people';
import { afterEach, expect, it, vi } from 'vitest';

import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { setAppMode } from '@/core/session/connectionMode';
import { getNetUser } from '@/core/session/netToken';
import { currentUser, type StoredUser } from '@/core/session/signedIn';
import { companyForTests, eventually, outsideForTests, signInOnPhone } from '@/core/testing';
import type { PageMessage } from '@/features/maps';
import { keyValue } from '@/platform/keyValue';
import { installNativeLocation } from '@/platform/nativeLocation/index.node';
import { saveLocalOutcallCustomers } from '@/records/leads';
import { registerToastListener } from '@/ui/feedback/toast';

import { LeadMap } from './LeadMap';

const company = await companyForTests();
const outside = await outsideForTests();
const SCOPE_KEY = 'outcall_map_view_filter';
afterEach(() => void company.setSetting('map_lead', 'all'));

async function open(phone?: string): Promise<LeadMap> {
  if (phone) {
    // Otherwise leads would still be geocoded when the next test begins.
    outside.faults.refuse('GET /v3/geocode/geo');
    await signInOnPhone(company, phone);
    await currentUser.write({ ...(await getNetUser()) } as StoredUser);
  } else await setAppMode('offline');
  const map = new LeadMap();
  await map.start();
  return map;
}

const storedScope = async () => JSON.parse((await keyValue.get(SCOPE_KEY))!) as unknown;

it('sends a new map page all data, and later only changed markers', async () => {
  await setAppMode('offline');
  const place = { region: '喀什市', latitude: 39.47, longitude: 75.99 };
  await saveLocalOutcallCustomers([
    { id: 'a', name: '甲', phone: '138', ...place },
    { id: 'b', name: '乙', ...place },
  ]);
  const map = await open();
  await eventually(() =>
    expect(map.current()).toMatchObject({ conditions: { region: '喀什' }, filterCount: 2 }),
  );
  const sent: PageMessage[] = [];
  map.attach((message) => sent.push(message));
  map.applyConditions({ distance: '20' });
  map.applyConditions({ needsPhone: true });
  expect(sent).toMatchObject([
    { type: 'updateMarkers', customers: { length: 2 } },
    { type: 'updateUserLocation' },
    { type: 'updateMarkers', customers: [{ id: 'a' }] },
  ]);

  for (const customerId of ['b', 'gone']) map.handleMessage({ type: 'markerClick', customerId }, () => {});
  expect(map.current().selected?.name).toBe('乙');
});

it("doesn't set the region from the user's position after the filters were reset", async () => {
  const release = outside.faults.hold('GET /v3/geocode/regeo');
  const map = await open();
  map.resetFilters();
  release();
  await eventually(() => expect(outside.requests[0]?.status).toBe(200));
  await map.refresh();
  expect(map.current()).toMatchObject({ conditions: { region: 'all' }, filterCount: 0 });
});

it("offline, offers only all leads as scope and keeps the network edition's choice", async () => {
  await keyValue.set(SCOPE_KEY, '{"scope":"self","groupId":"g"}');
  const { scope } = await open();
  expect(scope.current()).toMatchObject({ offered: ['all'], selection: { scope: 'all' } });
  await eventually(async () =>
    expect(await storedScope()).toEqual({ scope: 'mygroup', groupIds: ['g'], teamIds: [] }),
  );
});

it('limits a salesperson, but not an administrator, to the scope allowed by the backend', async () => {
  company.setSetting('map_lead', 'own_group');
  company.faults.delay('GET /settings', SCREEN_TIMEOUT_MS + 300, 1);
  const map = await open(people.liNa);
  expect(map.scope.current().offered).toEqual(['mygroup', 'group']);
  expect(map.scope.current().groups).toContainEqual(expect.objectContaining({ id: groups.city }));
  expect(await storedScope()).toMatchObject({ scope: 'group' });
  map.resetFilters();
  expect(map.current().filterCount).toBe(1);
  expect((await open(people.admin)).scope.current().offered).toHaveLength(4);
});

it('keeps showing its leads when a refresh fails, and says so', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const map = await open(people.wangLei);
  const { leads } = map.current();
  expect(leads.length).toBeGreaterThan(10);
  company.faults.refuse('GET /api/v1/leads');
  await map.refresh();
  expect(map.current()).toMatchObject({ leads, isWhole: false, isLoading: false });
});

it("shows all leads if the user can't be located, and marks colleagues' leads as restricted", async () => {
  installNativeLocation(false);
  const toast = vi.fn();
  registerToastListener(toast);
  const map = await open(people.liNa);
  const { leads, markers, filterCount } = map.current();
  expect([markers.length, filterCount]).toEqual([leads.length, 0]);
  expect(leads.filter(({ restricted }) => restricted)).toHaveLength(22);
  await map.showOrFindUser();
  expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '定位失败' }));
  expect(map.current().location).toBeNull();
});
