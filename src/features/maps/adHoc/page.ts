import { colors, radius, shadow, space } from '@/ui/basics/theme';

import { mapPage } from '../page/frame';
import type { TempRouteEntry } from './entries';
import drawEntries from './entries.page';

const STYLE = `
#tip { position: absolute; top: ${space.m}px; left: ${space.m}px; padding: 6px ${space.m}px; font-size: 13px;
  border-radius: ${radius.field}px; background: ${colors.surface}; box-shadow: ${shadow.float.boxShadow};
  pointer-events: none; }
.name { max-width: 120px; overflow: hidden; white-space: nowrap; text-overflow: ellipsis; }
.bubble { max-width: 220px; padding-right: ${space.m}px; overflow-wrap: anywhere; font-size: 13px; }`;

/** Returns the map page for the entries. The key and the security code are those of the backend. */
export function routePage(entries: readonly TempRouteEntry[], webKey: string, securityCode: string): string {
  return mapPage({
    title: '客户路线图',
    webKey,
    securityCode,
    style: STYLE,
    body: '<div id="tip"></div>',
    script: drawEntries,
    initial: entries.map(({ companyName, address, latitude, longitude }) => ({
      name: companyName,
      address,
      lat: latitude,
      lng: longitude,
    })),
  });
}
