import { positionOf } from '@/core/location/positionOf';
import { plainText } from '@/records/base/fields';

import { openAmapNavigation, openAmapSearch } from '../mapLinks';
import { type PageMessage } from './bridge';

/** Handles a page's "navigate" message: navigates to the coordinates, or else searches for the address. */
export async function handleNavigateMessage({ lat, lng, name, address }: PageMessage): Promise<void> {
  const position = positionOf(lat, lng);
  if (position) await openAmapNavigation({ ...position, name: plainText(name) || '客户' });
  else if (plainText(address)) await openAmapSearch(plainText(address));
}
