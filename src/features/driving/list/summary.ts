import {
  type FuelRecord,
  type FuelSettings,
  priceTrip,
  round,
  toNumber,
  toVehicleType,
  VEHICLE_TYPES,
  type VehicleType,
} from '@/records/driving';

export interface FuelSummary {
  records_count: number;
  total_mileage: number;
  /** Cost that the colleagues share. Excludes highway distance, which the company pays for. */
  total_cost: number;
  per_person_cost: number;
  total_highway_reimburse: number;
  total_highway_mileage: number;
  total_self_mileage: number;
  total_toll_fee: number;
  by_vehicle: Record<VehicleType, { mileage: number; cost: number; count: number }>;
  rates: FuelSettings;
}

/** Totals the trips at these settings, ignoring the costs that were saved with them. */
export function summaryOf(trips: readonly FuelRecord[], settings: FuelSettings): FuelSummary {
  const by_vehicle = Object.fromEntries(
    VEHICLE_TYPES.map((kind) => [kind, { mileage: 0, cost: 0, count: 0 }]),
  ) as FuelSummary['by_vehicle'];
  const sums = { mileage: 0, cost: 0, reimburse: 0, highway: 0, road: 0, tolls: 0 };
  for (const trip of trips) {
    const kind = toVehicleType(trip.vehicle_type);
    const mileage = toNumber(trip.mileage);
    const { cost, highwayReimburse, highway, road } = priceTrip(mileage, kind, settings, {
      businessTrip: Boolean(trip.business_trip),
      highwayMileage: trip.highway_mileage,
    });
    sums.mileage += mileage;
    sums.cost += cost;
    sums.reimburse += highwayReimburse;
    sums.highway += highway;
    sums.road += road;
    sums.tolls += toNumber(trip.toll_fee);
    by_vehicle[kind].mileage += mileage;
    by_vehicle[kind].cost += cost;
    by_vehicle[kind].count++;
  }
  const total_cost = round(sums.cost, 2);
  return {
    records_count: trips.length,
    total_mileage: round(sums.mileage, 1),
    total_cost,
    per_person_cost: settings.split_count > 0 ? round(total_cost / settings.split_count, 2) : 0,
    total_highway_reimburse: round(sums.reimburse, 2),
    total_highway_mileage: round(sums.highway, 1),
    total_self_mileage: round(sums.road, 1),
    total_toll_fee: round(sums.tolls, 2),
    by_vehicle,
    rates: settings,
  };
}
