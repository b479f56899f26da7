import { AMAP } from '@/config';
import { positionOf } from '@/core/location/positionOf';
import type { MapPosition } from '@/features/maps';
import { mapPage, nameTagStyle } from '@/features/maps/pages';
import { type Fields, firstText, firstTruthy } from '@/records/base/fields';
import { getMapStatusColor, MAP_STATUS_COLORS } from '@/records/vocabulary/statusColors';
import { hues } from '@/ui/basics/theme';

import drawLeads, { type DrawnLead } from './leads.page';

const STYLE = nameTagStyle({
  height: 32,
  minWidth: 40,
  maxWidth: 80,
  padding: 8,
  fontSize: 11,
  fontWeight: 600,
  rim: 3,
  rimOpacity: 0.8,
  pointer: 6,
});

const builtIn = (lead: Fields): DrawnLead => ({
  id: firstText(lead, 'id'),
  name: firstText(lead, 'customer_name', 'shop_sign_name', 'shop_name', 'name') || '未命名',
  ...positionOf(firstTruthy(lead, 'lat', 'latitude'), firstTruthy(lead, 'lng', 'longitude')),
  status: firstText(lead, 'status', 'call_status', 'customer_status') || '未联系',
});

/** Returns the map page. The leads and the user's position can also be sent to it later. */
export const generateAmapHtml = (
  leads: readonly Fields[],
  userLocation: MapPosition | null,
  webKey: string = AMAP.webKey,
): string =>
  mapPage({
    title: '外呼地图',
    webKey,
    isScalable: false,
    style: STYLE,
    script: drawLeads,
    initial: {
      leads: leads.map(builtIn),
      userLocation,
      userColor: hues.danger.bright,
      statusColors: MAP_STATUS_COLORS,
      otherColor: getMapStatusColor(''),
    },
  });
