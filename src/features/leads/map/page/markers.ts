import type { MapPosition } from '@/features/maps';
import { firstText } from '@/records/base/fields';

import { kilometresTo, type MapLead } from '../mapLead';

/** The data of a lead for the map page and the search. */
export interface LeadMarker {
  id: string;
  name: string;
  lat?: number;
  lng?: number;
  status: string;
  address: string;
  contact: string;
  phone: string;
  /** Distance from the user in kilometres. */
  distance: number | null;
}

export const markersOf = (leads: readonly MapLead[], user: MapPosition | null): LeadMarker[] =>
  leads.map((lead) => ({
    id: lead.id,
    name: lead.name,
    lat: lead.latitude ?? undefined,
    lng: lead.longitude ?? undefined,
    status: lead.customer_status || lead.status || lead.call_status,
    address: lead.address || firstText(lead, 'shop_address'),
    contact: firstText(lead, 'contact_name', 'contact_person'),
    phone: lead.phone,
    distance: kilometresTo(lead, user),
  }));

const SIGNATURE = ['id', 'lat', 'lng', 'status', 'name'] as const;

/** Returns whether both lists look the same on the map. */
export const haveSameSignature = (some: readonly LeadMarker[], others: readonly LeadMarker[]): boolean =>
  some === others ||
  (some.length === others.length &&
    some.every((marker, at) => SIGNATURE.every((field) => marker[field] === others[at]![field])));
