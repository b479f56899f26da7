interface Vehicle {
  label: string;
  /** What its cost comes from, in words. */
  pricing: string;
  /** The settings that price it. */
  consumption: keyof FuelSettings;
  price: keyof FuelSettings;
  /** Of what it consumes. */
  unit: string;
}

/** The kinds of vehicle, in the order in which they are offered. */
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

/** Any other text means a fuel car. */
export const toVehicleType = (value: unknown): VehicleType =>
  VEHICLE_TYPES.find((type) => type === value) ?? 'fuel';

export const vehicleLabel = (value: unknown) => VEHICLES[toVehicleType(value)].label;

/** What trips cost. Prices in yuan. */
export interface FuelSettings {
  id: number;
  /** Litres per 100 km. */
  fuel_consumption: number;
  /** Per litre, for plug-in hybrids too. */
  fuel_price: number;
  /** kWh per 100 km. */
  ev_consumption: number;
  /** Per kWh. */
  ev_price: number;
  /** How many people share a trip's cost. */
  split_count: number;
  /** What the company pays per highway kilometre. */
  highway_rate: number;
  /** Litres per 100 km of a plug-in hybrid. */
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
  /** From the backend only. */
  groupId?: string;
}

export interface FuelChangeEntry {
  /** An ISO time. */
  timestamp: string;
  action: 'create' | 'edit' | 'delete';
  /** Who did it. */
  user: string;
  /** What changed, in words. */
  changes: string;
  /** Old and new values of the changed fields; absent when none of those that are followed changed. */
  before?: Record<string, unknown>;
  after?: Record<string, unknown>;
}

/** With the trip that was changed, which may be gone. */
export interface TripChange extends FuelChangeEntry {
  recordId: string;
}

/** One trip. Money in yuan, ways in kilometres. */
export interface FuelRecord {
  id: string;
  /** The day, "YYYY-MM-DD". */
  record_date: string;
  driver_id: string;
  /** As it was when the trip was written down. */
  driver_name?: string | null;
  vehicle_type: VehicleType;
  mileage: number;
  note?: string | null;
  /** The backend's address after an upload, else that of the phone. */
  photo_uri?: string | null;
  photo_local_uri?: string | null;
  fuel_cost?: number | null;
  per_person_cost?: number | null;
  /** 1 or 0 in rows of the phone. */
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

/** The name under which the last read of all trips is kept among the cached answers. */
export const TRIP_CACHE = 'fuel_cost_records';
