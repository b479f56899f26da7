import { customerId } from '~server/company/seed/customers';
import { leadId } from '~server/company/seed/leads';
import { people } from '~server/company/seed/people';
import { expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { openedLinks } from '@/platform/linking/index.node';
import { installNativeLocation } from '@/platform/nativeLocation/index.node';
import { saveLocalCustomers } from '@/records/customers';
import { registerToastListener } from '@/ui/feedback/toast';

import { formatDistanceKm } from '../distances';
import { routeLength, sortByNearestNeighbor, stopsOf } from './stops';
import { TodayRoute } from './TodayRoute';

const company = await companyForTests();

const at = (id: string, latitude: number) => ({ id, name: id, latitude, longitude: 76 });

it('orders stops by the nearest next, and puts those without a position last', () => {
  const stops = stopsOf(
    [at('none', 0), at('far', 42), at('one', 40), at('two', 40)],
    [at('far', 39)],
    () => true,
  );
  const start = { lat: 39, lng: 76 };
  const ordered = sortByNearestNeighbor(stops, start);
  expect(ordered.map(({ id, distance }) => [id, distance && formatDistanceKm(distance)])).toEqual([
    ['one', '111.2km'],
    ['two', 0],
    ['far', '222.4km'],
    ['none', undefined],
  ]);
  expect(routeLength(ordered, start)).toBeCloseTo(333.6, 1);
});

it("starts the route at a customer while the user's position is unknown", async () => {
  await setAppMode('offline');
  await saveLocalCustomers([at('甲', 39.9), at('乙', 39.5), at('丙', 39.7)]);
  installNativeLocation(false);
  const route = new TodayRoute();
  await Promise.all([route.locateOnce(), route.load('丙,乙,,甲')]);
  await route.handleNavigateAll();
  expect(decodeURIComponent(openedLinks.at(-1)!)).toMatch(/sname=甲.*dname=丙/);

  installNativeLocation(true);
  await route.locateAgain();
  await route.handleNavigateAll();
  expect(decodeURIComponent(openedLinks.at(-1)!)).toMatch(/sname=我的位置.*dname=甲/);
});

it('visits a customer only once when its unfinished changes were selected too', async () => {
  await setAppMode('offline');
  await saveLocalCustomers([at('甲', 39.9), { ...at('draft_1', 39.9), status: '暂存', draft_of: '甲' }]);
  const route = new TodayRoute();
  for (const chosen of ['draft_1', 'draft_1,甲']) {
    await route.load(chosen);
    expect(route.current().stops.map(({ id }) => id)).toEqual(['甲']);
  }
});

it('reports unreadable leads only when one may be missing from the route', async () => {
  const toasts: unknown[] = [];
  registerToastListener(({ title }) => toasts.push(title));
  await signInOnPhone(company, people.wangLei);
  company.faults.answer('GET /api/v1/leads', 500);
  const route = new TodayRoute();
  await route.load(customerId(0));
  expect(toasts).toEqual([]);
  await route.load(`${customerId(0)},${leadId(0)}`);
  expect(route.current().stops).toHaveLength(1);
  await route.offerCandidates();
  expect(toasts).toEqual(['读取失败', '读取失败']);

  // Stops that the user adds meanwhile are kept when the network is back.
  const { id } = route.current().candidates![0]!;
  route.add([id]);
  company.faults.clear();
  await route.load(`${customerId(0)},${leadId(0)}`);
  expect(route.current().stops.map((stop) => stop.id)).toEqual([customerId(0), leadId(0), id]);
});
