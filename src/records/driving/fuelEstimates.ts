import {
  DEFAULT_FUEL_SETTINGS,
  toVehicleType,
  vehicleLabel,
  type FuelRecord,
  type FuelSettings,
  VEHICLES,
} from './fuelTypes';

type Amount = number | string | null | undefined;

export interface FuelEstimate {
  /** The trip's cost. All amounts are in yuan with two decimals. */
  cost: number;
  perPerson: number;
  /** What the company pays for highway kilometres. */
  highwayReimburse: number;
  /** The calculation in one line. */
  desc: string;
}

/** Returns 0 for anything that isn't a number. */
export const toNumber = (value: unknown): number => {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
};

/** Unlike for the other settings, a missing value counts as one person, not as the default. */
const personsOf = (settings: Partial<FuelSettings>): number => Math.max(1, toNumber(settings.split_count));

/** Rounds halves up. */
export const round = (value: number, decimals: number): number =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;

/**
 * Returns the cost of a trip without any text, which keeps sums over thousands of trips fast. Highway
 * kilometres of a business trip are paid by the company, so they are neither included in the cost nor shared.
 */
export function priceTrip(
  mileage: Amount,
  vehicleType: string | null | undefined,
  settings?: Partial<FuelSettings> | null,
  options?: { businessTrip?: boolean; highwayMileage?: Amount } | null,
) {
  const given = settings ?? DEFAULT_FUEL_SETTINGS;
  const setting = (name: keyof FuelSettings): number => Number(given[name] ?? DEFAULT_FUEL_SETTINGS[name]);
  const rates = VEHICLES[toVehicleType(vehicleType)];
  const consumption = setting(rates.consumption);
  const price = setting(rates.price);
  const highwayRate = setting('highway_rate');
  const persons = personsOf(given);

  const highway = options?.businessTrip ? Math.max(0, toNumber(options.highwayMileage)) : 0;
  const road = Math.max(0, toNumber(mileage) - highway);
  const cost = round((road / 100) * consumption * price, 2);

  const highwayReimburse = round(highway * highwayRate, 2);
  return {
    cost,
    highwayReimburse,
    road,
    highway,
    consumption,
    unit: rates.unit,
    price,
    highwayRate,
    persons,
  };
}

/** Returns the cost of a trip with each person's share and an explanation. */
export function estimateFuelCost(...trip: Parameters<typeof priceTrip>): FuelEstimate {
  const [, vehicleType] = trip;
  const { cost, highwayReimburse, road, highway, consumption, unit, price, highwayRate, persons } = priceTrip(
    ...trip,
  );
  const highwayPart = highway > 0 ? `；高速${highway}km × ¥${highwayRate}/km 公司报销` : '';
  return {
    cost,
    perPerson: round(cost / persons, 2),
    highwayReimburse,
    desc:
      `${vehicleLabel(vehicleType)}：国道${road}km × 百公里${consumption}${unit} × ¥${price} ÷ ${persons}人` +
      highwayPart,
  };
}

interface FuelSum {
  /** Distance in kilometres, with one decimal. */
  mileage: number;
  /** Cost in yuan, with two decimals. */
  cost: number;
}

/** Totals of several trips. Hybrids count as fuel cars. */
export interface FuelSummary extends FuelSum {
  perPerson: number;
  ev: FuelSum;
  fuel: FuelSum;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/** Trips stored without a cost are priced with `settings`. */
export function summarizeFuel(records: readonly FuelRecord[], settings: Partial<FuelSettings>): FuelSummary {
  const costOf = ({ fuel_cost, mileage, vehicle_type }: FuelRecord) =>
    toNumber(fuel_cost ?? estimateFuelCost(mileage, vehicle_type, settings).cost);
  const sumOf = (trips: readonly FuelRecord[]): FuelSum => ({
    mileage: round(sum(trips.map(({ mileage }) => toNumber(mileage))), 1),
    cost: round(sum(trips.map(costOf)), 2),
  });
  const total = sumOf(records);
  return {
    ...total,
    perPerson: round(total.cost / personsOf(settings), 2),
    ev: sumOf(records.filter(({ vehicle_type }) => vehicle_type === 'ev')),
    fuel: sumOf(records.filter(({ vehicle_type }) => vehicle_type !== 'ev')),
  };
}
