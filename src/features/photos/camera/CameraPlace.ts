import { withTimeout } from '@/core/lib/async';
import { slashedMomentText } from '@/core/lib/dateText';
import { Watched } from '@/core/lib/Watched';
import type { Coordinates } from '@/core/location/gcj02';
import {
  ensureLocationPermission,
  getPresentLocation,
  getUserLocation,
  isFreshFix,
  type UserLocation,
} from '@/core/location/location';
import { reverseGeocodeDetailed } from '@/features/maps';
import { onAppState } from '@/platform/appState';

import { formatCoords, type WatermarkInfo } from '../photoWatermark';

export interface Place extends UserLocation {
  address: string;
  region: string;
}

interface CameraPlaceState {
  status: 'idle' | 'loading' | 'success' | 'failed';
  location: Place | null;
  isPermitted: boolean;
  info: WatermarkInfo;
  /** The place described by `info`, so that a photo's record and its watermark have the same one. */
  stamped: Place | null;
}

/** After this time, a second and possibly more accurate position is requested. */
const FRESH_FIX_AFTER_MS = 300;
/**
 * Longest wait after the shutter was pressed. Indoors there may be no new position, and the one from the
 * entrance is good enough.
 */
const LONGEST_WAIT_MS = 1_500;
/**
 * An older position may be that of the previous customer, so the phone gets more time to find the current one.
 */
const SAME_PLACE_MS = 180_000;
const LONGEST_LOOK_MS = 6_000;
const TICK_MS = 1_000;

const isAt = <Spot extends Coordinates>(
  place: Spot | null,
  { latitude, longitude }: Coordinates,
): place is Spot => place?.latitude === latitude && place.longitude === longitude;

/** The position of the camera and the texts of its watermark. */
export class CameraPlace extends Watched<CameraPlaceState> {
  private hadFix = false;
  private isInFront = false;
  private ticker?: ReturnType<typeof setInterval>;
  private looking: Promise<void> = Promise.resolve();
  private maxWaitMs = LONGEST_WAIT_MS;

  constructor() {
    const info = { time: '', address: '', coords: '', region: '' };
    super({ status: 'idle', location: null, isPermitted: false, info, stamped: null });
  }

  /** Keeps place and time up to date until the returned function is called. */
  follow(): () => void {
    let freshFix: ReturnType<typeof setTimeout> | undefined;
    const locate = () => {
      this.maxWaitMs = LONGEST_LOOK_MS;
      this.looking = this.refreshCameraLocation();
      clearTimeout(freshFix);
      freshFix = setTimeout(
        () => void this.refreshCameraLocation({ force: true, quiet: true }),
        FRESH_FIX_AFTER_MS,
      );
    };
    this.isInFront = true;
    this.restartTicker();
    locate();
    const stopListening = onAppState((state) => state === 'active' && locate());
    return () => {
      this.isInFront = false;
      clearInterval(this.ticker);
      clearTimeout(freshFix);
      stopListening();
    };
  }

  /**
   * Waits for the position. Otherwise a picture taken right after the camera opens could get the previous
   * customer's address.
   */
  readonly whenFound = (): Promise<void> =>
    withTimeout(this.looking, this.maxWaitMs, 'no place').catch(() => undefined);

  /**
   * Locates the camera. With `quiet`, an earlier position remains displayed, even when this fails. Resolves
   * when the address is known.
   */
  async refreshCameraLocation({ force = false, quiet = false } = {}): Promise<void> {
    const showsStatus = () => !(quiet && this.hadFix);
    if (showsStatus()) this.change({ status: 'loading' });
    try {
      // A known position is displayed at once.
      const known = force ? null : await getUserLocation();
      if (known && isFreshFix(known, SAME_PLACE_MS)) this.maxWaitMs = LONGEST_WAIT_MS;
      const shown = known && !known.isFallback ? this.takeFix(known) : undefined;
      const fix = await (force ? getUserLocation(true) : getPresentLocation());
      this.maxWaitMs = LONGEST_WAIT_MS;
      if (!fix.isFallback) await (isAt(known, fix) ? shown : this.takeFix(fix));
      else if (showsStatus()) this.move(null, { status: 'failed', isPermitted: false });
    } catch (error) {
      console.warn('[Camera] 定位失败:', error);
      if (showsStatus()) this.move(null, { status: 'failed' });
    }
  }

  readonly handleRetryLocation = (): void => void this.refreshCameraLocation({ force: true });

  /** Returns whether the user allows it. */
  async handleRequestLocationPermission(): Promise<boolean> {
    if (!(await ensureLocationPermission(true))) return false;
    this.change({ isPermitted: true });
    this.handleRetryLocation();
    return true;
  }

  /** Updates the watermark with the current time and place. */
  readonly stamp = (): void => {
    const { location } = this.current();
    const { address = '', region = '', latitude = null, longitude = null } = location ?? {};
    const info = {
      time: slashedMomentText(Date.now()),
      address,
      coords: formatCoords(latitude, longitude),
      region,
    };
    this.change({ info, stamped: location });
  };

  private async takeFix(fix: UserLocation): Promise<void> {
    const { latitude, longitude } = fix;
    const { location } = this.current();
    this.hadFix = true;
    const { address, region } = isAt(location, fix) ? location : { address: '', region: '' };
    this.move({ ...fix, address, region }, { status: 'success', isPermitted: true });
    if (!this.isInFront) return;
    await reverseGeocodeDetailed(latitude, longitude).then(
      ({ address, region }) => {
        if ((address || region) && isAt(this.current().location, fix)) this.move({ ...fix, address, region });
      },
      () => undefined,
    );
  }

  private move(location: Place | null, changes: Partial<CameraPlaceState> = {}): void {
    this.change({ ...changes, location });
    this.restartTicker();
  }

  private restartTicker(): void {
    clearInterval(this.ticker);
    const { location } = this.current();
    if (!this.isInFront || !(location?.address || location?.region)) return;
    this.stamp();
    this.ticker = setInterval(this.stamp, TICK_MS);
  }
}
