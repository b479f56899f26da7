import { expect, it } from 'vitest';

import { estimateFuelCost, summarizeFuel } from './fuelEstimates';
import { DEFAULT_FUEL_SETTINGS } from './fuelTypes';

it.each([
  [
    100,
    undefined,
    {},
    { cost: 60, perPerson: 30, highwayReimburse: 0, desc: '油车：国道100km × 百公里8L × ¥7.5 ÷ 2人' },
  ],
  ['100', 'ev', {}, { cost: 9, perPerson: 4.5, desc: '电车：国道100km × 百公里15kWh × ¥0.6 ÷ 2人' }],
  [100, 'hybrid', {}, { cost: 30, perPerson: 15 }],
  [37, 'ev', {}, { cost: 3.33, perPerson: 1.67 }],
  [50, 'fuel', { businessTrip: true, highwayMileage: 80 }, { cost: 0, highwayReimburse: 48 }],
  [100, 'fuel', { highwayMileage: 80 }, { cost: 60, highwayReimburse: 0 }],
  [
    12.3,
    'fuel',
    { businessTrip: true, highwayMileage: '2.1' },
    {
      cost: 6.12,
      perPerson: 3.06,
      highwayReimburse: 1.26,
      desc: '油车：国道10.200000000000001km × 百公里8L × ¥7.5 ÷ 2人；高速2.1km × ¥0.6/km 公司报销',
    },
  ],
  ['很远', 'fuel', {}, { cost: 0 }],
])(
  'estimates the cost of %s km with vehicle type %s and options %j',
  (mileage, vehicle, options, estimate) => {
    expect(estimateFuelCost(mileage, vehicle, null, options)).toMatchObject(estimate);
  },
);

it('uses a stored price of 0, and lets one person pay if no number is set', () => {
  expect(estimateFuelCost(100, 'fuel', { fuel_price: 0 }).cost).toBe(0);
  expect(estimateFuelCost(100, 'fuel', { split_count: 0 }).perPerson).toBe(60);
  expect(estimateFuelCost(100, 'fuel', { fuel_consumption: 10 }).perPerson).toBe(75);
});

it('adds up trips and estimates the cost of those saved without one', () => {
  const trip = { id: '1', record_date: '2026-03-05', driver_id: 'd' };
  const records = [
    { ...trip, vehicle_type: 'fuel', mileage: 100, fuel_cost: 55.5 },
    { ...trip, vehicle_type: 'hybrid', mileage: 0.1 },
    { ...trip, vehicle_type: 'ev', mileage: 0.2, fuel_cost: null },
  ] as const;
  expect(summarizeFuel(records, DEFAULT_FUEL_SETTINGS)).toEqual({
    mileage: 100.3,
    cost: 55.55,
    perPerson: 27.78,
    fuel: { mileage: 100.1, cost: 55.53 },
    ev: { mileage: 0.2, cost: 0.02 },
  });
});
