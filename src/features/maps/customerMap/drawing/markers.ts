import { lookUp } from '@/records/base/fields';

import { phoneOf, signNameOf, textOf } from '../../fields';
import type { MapPosition } from '../../geocoding';
import type { MemberGroups } from '../../scope/directory';
import { groupOf, idOf, type MapCustomer, ownerOf, pickAddress, teamOf } from '../rows/pickers';

/** A customer, as sent to the page. If the coordinates are 0, the page geocodes the address. */
export interface MapMarker extends MapPosition {
  id: string;
  name: string;
  status: string;
  teamId: string;
  groupId: string;
  ownerUserId: string;
  address: string;
  contact: string;
  phone: string;
}

export function transformCustomerForMap(row: MapCustomer, members: MemberGroups): MapMarker {
  const ownerUserId = ownerOf(row);
  return {
    id: idOf(row),
    name: signNameOf(row) || '未命名',
    // A row may also have the backend's `lat` and `lng`. These aren't used, so that the marker is where the
    // card measures the distance to.
    lat: row.latitude,
    lng: row.longitude,
    status: textOf(row, 'status', 'customer_status') || '待跟进',
    teamId: teamOf(row),
    groupId: groupOf(row) || (lookUp(members, ownerUserId) ?? ''),
    ownerUserId,
    address: pickAddress(row),
    contact: textOf(row, 'contact_person', 'contact_name'),
    phone: phoneOf(row),
  };
}

const SIGNATURE = ['id', 'lat', 'lng', 'groupId', 'teamId', 'status', 'name'] as const;

/** Returns whether both lists look the same on the map. */
export const haveSameSignature = (one: readonly MapMarker[], other: readonly MapMarker[]): boolean =>
  one.length === other.length &&
  one.every(
    (marker, at) => marker === other[at] || SIGNATURE.every((field) => marker[field] === other[at]![field]),
  );
