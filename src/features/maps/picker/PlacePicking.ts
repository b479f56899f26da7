import { withTimeout } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import type { Coordinates } from '@/core/location/gcj02';
import { getPresentLocation, type UserLocation } from '@/core/location/location';

import { cleanAddress } from '../addresses';
import { addressAt, DEFAULT_START, type PickedLocation, UNKNOWN_PLACE } from './pickedLocation';

interface Picking {
  /** Where the map opens; null until that is known. */
  centre: Coordinates | null;
  isLocating: boolean;
  /** The address of `centre`, or a message if the user wasn't found. */
  currentText: string;
  selected: PickedLocation | null;
}

/** How long the user waits for the address after confirming a place. */
const ADDRESS_MS = 3_000;
const NO_FIX = '定位失败，默认显示喀什地区，可手动拖动地图选择位置';

const known = (address: string) => (address === UNKNOWN_PLACE ? '' : address);

/** State of the map picker. */
export class PlacePicking extends Watched<Picking> {
  constructor() {
    super({ centre: null, isLocating: true, currentText: '', selected: null });
  }

  /** Opens the map at `start`; if that is null, at the user's position. */
  async open(start: Coordinates | null): Promise<void> {
    const { latitude, longitude, isFallback }: UserLocation =
      start ?? (await getPresentLocation().catch(() => ({ ...DEFAULT_START, isFallback: true })));
    const centre = { latitude, longitude };
    this.change({ centre });
    const currentText = isFallback ? NO_FIX : await addressAt(centre);
    this.change({ currentText, isLocating: false });
  }

  select(location: PickedLocation): void {
    this.change({ selected: { ...location, address: cleanAddress(location.address) } });
  }

  /** Returns the picked place, or null if there is none. Its address is empty if it can't be found. */
  async outcome(lastPick: PickedLocation | null = null): Promise<PickedLocation | null> {
    const { selected, centre } = this.current();
    const place =
      lastPick ?? selected ?? (centre?.latitude && centre.longitude ? { ...centre, address: '' } : null);
    if (!place) return null;
    const given = known(cleanAddress(place.address));
    if (given) return { ...place, address: given };
    const asked = await withTimeout(addressAt(place), ADDRESS_MS, 'no answer').catch(() => '');
    return { ...place, address: known(asked) };
  }
}
