import { colors, dim, fixed, hues, MIN_TOUCH_SIZE, radius, shadow, space } from '@/ui/basics/theme';

import type { MapPosition } from '../geocoding';
import { mapPage } from '../page/frame';
import drawRoute from './route.page';
import { isLocated, type RouteStop } from './stops';

const STYLE = `
.stop { position: relative; box-sizing: border-box; width: 36px; height: 36px; border: 3px solid ${colors.surface};
  border-radius: 50%; background: ${fixed.route}; color: ${colors.onStrong}; font: bold 15px/30px sans-serif;
  text-align: center; box-shadow: ${shadow.float.boxShadow}; }
.stop span { position: absolute; top: 35px; left: 50%; box-sizing: border-box; max-width: 80px; padding: 0 ${space.xs}px;
  overflow: hidden; border-radius: ${radius.badge}px; background: ${dim.pictureLight}; font: 11px/18px sans-serif;
  white-space: nowrap; text-overflow: ellipsis; transform: translateX(-50%); }
.bubble { display: grid; gap: ${space.s}px; min-width: 160px; max-width: 220px; overflow-wrap: anywhere; font-size: 13px; }
.bubble b { padding-right: ${space.m}px; font-size: 15px; }
.bubble button { height: ${MIN_TOUCH_SIZE}px; border-radius: ${radius.field}px; background: ${hues.primary.strong};
  color: ${colors.onStrong}; font-size: 15px; }`;

/** Returns the map page with the stops that have a position. They have the same numbers as in the list. */
export function generateAmapHtml(
  stops: readonly RouteStop[],
  position: MapPosition | null,
  webKey: string,
): string {
  const drawn = stops.flatMap((stop, index) => {
    const { id, name, lat, lng, address, phone } = stop;
    return isLocated(stop) ? [{ id, name, lat, lng, address, phone, order: index + 1 }] : [];
  });
  return mapPage({
    title: '今日路线',
    webKey,
    style: STYLE,
    script: drawRoute,
    initial: { stops: drawn, position, userColor: hues.danger.bright },
  });
}
