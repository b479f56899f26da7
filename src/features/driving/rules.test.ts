import { afterEach, describe, expect, it, vi } from 'vitest';

import { DEFAULT_FUEL_SETTINGS } from '@/records/driving';
import type { CreatorFilter } from '@/records/people/filter';
import { shownPeople } from '@/records/people/testing';

import { driversInView, rowOf, tripsInView } from './list/rows';
import { summaryOf } from './list/summary';
import { exportWindow, listWindow, type Range } from './ranges';
import { conversionLines, settingsFormOf, settingsOf } from './settings/settingsForm';
import { setToday, trip } from './testing';
import { emptyForm, hasMileage, tripOf } from './trip/tripForm';

afterEach(() => void vi.useRealTimers());

it.each<[string, Range, string, string, unknown, unknown]>([
  ['2026-03-08', 'week', '', '', ['2026-03-02', '2026-03-08'], ['2026-03-01', null]],
  ['2026-03-09', 'week', '', '', ['2026-03-09', '2026-03-09'], ['2026-03-02', null]],
  ['2026-03-31', 'month', '', '', ['2026-03-01', '2026-03-31'], ['2026-03-03', null]],
  ['2026-01-01', 'month', '', '', ['2026-01-01', '2026-01-01'], ['2025-12-01', null]],
  ['2026-01-01', 'yesterday', '', '', ['2025-12-31', '2025-12-31'], ['2025-12-31', '2025-12-31']],
  ['2026-03-08', 'custom', '2026-1-5', '2026-2-1', ['2026-1-5', '2026-2-1'], ['2026-01-05', '2026-02-01']],
  ['2026-03-08', 'custom', '2026-01-05', '', ['2026-01-05', ''], null],
  ['2026-03-08', 'custom', '', '2026-01-05', null, null],
  ['2026-03-08', 'custom', '年初', '2026-01-05', ['年初', '2026-01-05'], ['', '']],
])(
  'on %s, the range %s (%s to %s) lists and exports the right days',
  (today, range, start, end, listed, exported) => {
    setToday(today);
    expect([listWindow({ range, start, end }), exportWindow({ range, start, end })]).toEqual([
      listed,
      exported,
    ]);
  },
);

describe('the trip list', () => {
  const drivers = [
    { id: 'd1', name: '艾力', groupId: 'g1' },
    { id: 'd2', name: '马军', groupId: 'g2' },
    { id: 'd3', name: '无组', groupId: '' },
  ];
  const trips = [
    trip({ id: 'a', created_by: ' 王磊 ', record_date: '2026-03-04T23:30:00Z' }),
    trip({ id: 'b', driver_id: 'd2', created_by: '李娜' }),
    trip({ id: 'c', driver_id: 'd3' }),
    trip({ id: 'd', driver_id: 'gone' }),
    trip({ id: 'late', record_date: '2026-03-05' }),
  ];
  it.each<[Partial<CreatorFilter>, string]>([
    [{}, 'abcd'],
    [{ scope: 'self' }, 'abcd'],
    [{ scope: 'group_view', selectedGroupIds: ['g2'] }, 'bcd'],
    [{ scope: 'team', selectedCreators: ['王磊'] }, 'acd'],
  ])('is narrowed only by chosen people and groups: %o', (choice, ids) => {
    const people = shownPeople(choice, { id: '王磊', name: '王磊' });
    const shown = tripsInView(trips, ['2026-03-01', '2026-03-04'], people, drivers);
    expect(shown.map(({ id }) => id).join('')).toBe(ids);
  });

  it('offers the drivers of the chosen groups and those without a group', () => {
    const people = shownPeople({ scope: 'group_view', selectedGroupIds: ['g2'] });
    expect(driversInView(drivers, people).map(({ id }) => id)).toEqual(['d2', 'd3']);
  });

  it('tolerates missing and invalid values from a backup', () => {
    const odd = trip({
      driver_name: null,
      mileage: '很多',
      per_person_cost: '7.5',
      toll_fee: '?',
      toll_photos: 'x',
    });
    expect(rowOf(odd, drivers)).toMatchObject({
      driver_name: '艾力',
      mileage: 0,
      record_per_person_cost: 7.5,
      toll_fee: null,
      toll_photos: [],
    });
  });
});

it('calculates totals with the current settings, and business-trip highway costs separately', () => {
  const trips = [
    trip({ mileage: 300, business_trip: 1, highway_mileage: 200, toll_fee: '85.5', fuel_cost: 999 }),
    trip({ vehicle_type: 'ev', mileage: '55', highway_mileage: 50 }),
    trip({ vehicle_type: 'hybrid' }),
    trip({ vehicle_type: 'tractor', mileage: 'abc' }),
  ];
  expect(summaryOf(trips, DEFAULT_FUEL_SETTINGS)).toMatchObject({
    total_mileage: 455,
    total_cost: 94.95,
    per_person_cost: 47.48,
    total_highway_mileage: 200,
    total_self_mileage: 255,
    total_highway_reimburse: 120,
    total_toll_fee: 85.5,
    by_vehicle: { fuel: { count: 2, cost: 60 }, ev: { cost: 4.95 }, hybrid: { cost: 30 } },
  });
  expect(summaryOf(trips, { ...DEFAULT_FUEL_SETTINGS, split_count: 0 }).per_person_cost).toBe(0);
});

it('reads mistyped trip numbers, and drops highway data outside business trips', () => {
  const typed = {
    ...emptyForm(),
    mileage: '100.0.5',
    highwayMileage: '50.0.1',
    tollFee: '.',
    destination: '阿克苏',
  };
  const stored = (businessTrip: boolean) => tripOf({ ...typed, businessTrip }, DEFAULT_FUEL_SETTINGS).trip;
  expect(stored(true)).toMatchObject({ mileage: 100, highway_mileage: 50, toll_fee: null, fuel_cost: 30 });
  expect(stored(false)).toMatchObject({ highway_mileage: null, destination: '', fuel_cost: 60 });
  expect(['', '.', '0.0'].some((mileage) => hasMileage({ ...typed, mileage }))).toBe(false);
});

it('takes the default for a setting that is empty or 0', () => {
  const typed = {
    fuel_consumption: '0',
    fuel_price: '8.2元',
    split_count: '3.9',
    highway_rate: '',
    ev_price: '',
  };
  const form = { ...settingsFormOf(DEFAULT_FUEL_SETTINGS), ...typed };
  expect(settingsOf(form)).toEqual({ ...DEFAULT_FUEL_SETTINGS, fuel_price: 8.2, split_count: 3 });
  expect(conversionLines(form)[2]).toBe('· 电车：百公里 15kWh × ¥0.6 = ¥9.00/百公里 ≈ ¥0.09/公里');
});
