import { positionOf } from '@/core/location/positionOf';
import { calculateDistanceKm, type MapPosition } from '@/features/maps';
import { firstText, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { leadMonthlyKwh } from '@/records/vocabulary/usage';

import { leadEntryStatus } from '../rules/nameAndStatus';

/** A lead on the map. Coordinates that are 0 or not a number are null. */
export interface MapLead extends Lead {
  address: string;
  latitude: number | null;
  longitude: number | null;
  call_status: string;
  visit_type: string;
  customer_status: string;
  market_status: string;
  region: string;
  owner_user_id: string;
  owner_name: string;
}

const degrees = (value: unknown): number | null => (Number.isFinite(Number(value)) && Number(value)) || null;

export const toMapLead = (lead: Lead): MapLead => ({
  ...lead,
  name: firstText(lead, 'customer_name', 'shop_sign_name', 'name') || '未命名',
  phone: firstText(lead, 'phone'),
  address: firstText(lead, 'address'),
  latitude: degrees(lead.latitude),
  longitude: degrees(lead.longitude),
  call_status: firstText(lead, 'call_status') || '未拨打',
  visit_type: firstText(lead, 'visit_type'),
  customer_status: firstText(lead, 'customer_status'),
  market_status: firstText(lead, 'market_status'),
  region: firstText(lead, 'region'),
  owner_user_id: firstText(lead, 'owner_user_id'),
  owner_name: firstText(lead, 'owner_name'),
});

export const positionOfLead = ({ latitude, longitude }: MapLead): MapPosition | null =>
  positionOf(latitude, longitude);

export function kilometresTo(lead: MapLead, from: MapPosition | null): number | null {
  const position = from && positionOfLead(lead);
  return position && calculateDistanceKm(from, position);
}

export const entryStatusOf = (lead: MapLead): string => trimmedText(leadEntryStatus(lead, ''));

/**
 * Returns the monthly usage in kWh, or 0. If there is no figure, a plain number in the usage text counts for
 * the lead's period.
 */
export function monthlyUsageOf(lead: Lead): number {
  const typed = trimmedText(lead.electricity_usage).replace(/[,，\s]/g, '');
  const usage_raw_kwh = /^\d+(\.\d+)?$/.test(typed) ? typed : null;
  return leadMonthlyKwh(lead) || leadMonthlyKwh({ usage_raw_kwh, usage_period: lead.usage_period });
}
