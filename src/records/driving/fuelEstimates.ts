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
  /** Yuan, two decimals, as are the other two. */
  cost: number;
  perPerson: number;
  /** What the company pays for the highway. */
  highwayReimburse: number;
  /** How it was worked out, in one line. */
  desc: string;
}

/** 0 for what is no number. */
export const toNumber = (value: unknown): number => {
  const number = Number(value ?? 0);
  return Number.isFinite(number) ? number : 0;
};

/** Unlike the other settings, a missing number of people means one. */
const personsOf = (settings: Partial<FuelSettings>): number => Math.max(1, toNumber(settings.split_count));

/** Halves go upward. */
export const round = (value: number, decimals: number): number =>
  Math.round(value * 10 ** decimals) / 10 ** decimals;

/**
 * What a trip costs, in figures alone: sums ask for thousands at once. Highway kilometres of a business trip are paid
 * by the company: they are neither priced nor shared.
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

/** The same, shared out and explained. */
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
  /** Kilometres, one decimal. */
  mileage: number;
  /** Yuan, two decimals. */
  cost: number;
}

/** Several trips together; hybrids count with the fuel cars. */
export interface FuelSummary extends FuelSum {
  perPerson: number;
  ev: FuelSum;
  fuel: FuelSum;
}

const sum = (values: readonly number[]): number => values.reduce((total, value) => total + value, 0);

/** A trip saved without its cost is priced anew. */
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
