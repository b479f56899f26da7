import { MAP_STATUS_COLORS } from '@/records/vocabulary/statusColors';
import { hues } from '@/ui/basics/theme';

import type { MapPosition } from '../../geocoding';
import { mapPage } from '../../page/frame';
import { nameTagStyle } from '../../page/styles';
import drawCustomers, { type PageStart } from './customers.page';

/** Centre of the map while no position is known. */
export const DEFAULT_MAP_CENTER: MapPosition = { lat: 39.4704, lng: 75.9893 };

const EMPTY: PageStart = {
  customers: [],
  userLocation: null,
  selectedIds: [],
  showRoute: false,
  colorBy: 'group',
  teamColors: {},
  teamNames: {},
  groupColors: {},
  groupNames: {},
  ownerGroupMap: {},
};

const STYLE = nameTagStyle({
  height: 26,
  minWidth: 34,
  maxWidth: 72,
  padding: 4,
  fontSize: 10,
  fontWeight: 700,
  rim: 2,
  rimOpacity: 0.5,
  pointer: 5,
});

export const generateAmapHtml = (amapKey: string, start: Partial<PageStart> = {}): string =>
  mapPage({
    title: '客户分布',
    webKey: amapKey,
    plugins: ['AMap.Geocoder'],
    style: STYLE,
    script: drawCustomers,
    initial: {
      ...EMPTY,
      ...start,
      statusColors: MAP_STATUS_COLORS,
      userColor: hues.primary.bright,
      defaultCentre: DEFAULT_MAP_CENTER,
    },
  });
