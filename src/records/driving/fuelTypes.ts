interface Vehicle {
  label: string;
  /** Describes how the cost is calculated. */
  pricing: string;
  /** The settings used to calculate the cost. */
  consumption: keyof FuelSettings;
  price: keyof FuelSettings;
  /** Unit of the consumption. */
  unit: string;
}

/** Kinds of vehicles, in display order. */
export const VEHICLES = {
  fuel: {
    label: '油车',
    pricing: '油耗 × 油价',
    consumption: 'fuel_consumption',
    price: 'fuel_price',
    unit: 'L',
  },
  ev: {
    label: '电车',
    pricing: '电耗 × 电价',
    consumption: 'ev_consumption',
    price: 'ev_price',
    unit: 'kWh',
  },
  hybrid: {
    label: '插混',
    pricing: '低油耗 × 油价',
    consumption: 'hybrid_consumption',
    price: 'fuel_price',
    unit: 'L',
  },
} as const satisfies Record<string, Vehicle>;

export type VehicleType = keyof typeof VEHICLES;

export const VEHICLE_TYPES = Object.keys(VEHICLES) as VehicleType[];

/** Returns "fuel" for unknown values. */
export const toVehicleType = (value: unknown): VehicleType =>
  VEHICLE_TYPES.find((type) => type === value) ?? 'fuel';

export const vehicleLabel = (value: unknown) => VEHICLES[toVehicleType(value)].label;

/** Settings for calculating the cost of trips. Prices are in yuan. */
export interface FuelSettings {
  id: number;
  /** Consumption in litres per 100 km. */
  fuel_consumption: number;
  /** Price per litre, for plug-in hybrids too. */
  fuel_price: number;
  /** Consumption in kWh per 100 km. */
  ev_consumption: number;
  /** Price per kWh. */
  ev_price: number;
  /** How many people share a trip's cost. */
  split_count: number;
  /** What the company pays per kilometre on the highway. */
  highway_rate: number;
  /** Consumption of a plug-in hybrid in litres per 100 km. */
  hybrid_consumption: number;
}

export const DEFAULT_FUEL_SETTINGS: Readonly<FuelSettings> = {
  id: 1,
  fuel_consumption: 8,
  fuel_price: 7.5,
  ev_consumption: 15,
  ev_price: 0.6,
  split_count: 2,
  highway_rate: 0.6,
  hybrid_consumption: 4,
};

export interface FuelDriver {
  id: string;
  name: string;
  created_at?: string | null;
  /** Id of the group; only drivers from the backend have one. */
  groupId?: string;
}

export interface FuelChangeEntry {
  /** An ISO time. */
  timestamp: string;
  action: 'create' | 'edit' | 'delete';
  user: string;
  changes: string;
  /** Old and new values of the changed fields; missing when none of the recorded fields changed. */
  before?: Record<string, unknown>;
  after?: Record<string, unknown>;
}

/** A change together with the id of its trip, which may have been deleted. */
export interface TripChange extends FuelChangeEntry {
  recordId: string;
}

/** A trip. Amounts are in yuan, distances in kilometres. */
export interface FuelRecord {
  id: string;
  /** The day, "YYYY-MM-DD". */
  record_date: string;
  driver_id: string;
  /** The driver's name at the time when the trip was entered. */
  driver_name?: string | null;
  vehicle_type: VehicleType;
  mileage: number;
  note?: string | null;
  /** URL on the backend after the upload, otherwise the path on the phone. */
  photo_uri?: string | null;
  photo_local_uri?: string | null;
  fuel_cost?: number | null;
  per_person_cost?: number | null;
  /** 1 or 0 when read from the phone's table. */
  business_trip?: boolean | number | null;
  highway_mileage?: number | null;
  destination?: string | null;
  toll_fee?: number | null;
  toll_photos?: string[];
  created_at?: string | null;
  created_by?: string | null;
  updated_at?: string | null;
  updated_by?: string | null;
  change_history?: FuelChangeEntry[];
}

export type DeletedFuelRecord = Partial<FuelRecord> & {
  id: string;
  deleted_at: string;
  deleted_by: string;
};

/** Name under which the last answer with all trips is remembered. */
export const TRIP_CACHE = 'fuel_cost_records';
