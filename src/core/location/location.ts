import { delay, sharedRun, withTimeout } from '@/core/lib/async';
import { messageOf } from '@/core/lib/errors';
import { jsonEntry } from '@/core/storage/jsonEntry';
import { nativeLocation } from '@/platform/nativeLocation';
import type { FixRequest } from '@/platform/nativeLocation/types';
import { checkPermission, requestPermission } from '@/platform/permissions';

import { type Coordinates, wgs84ToGcj02 } from './gcj02';
import { distanceOf, reachOf } from './spots';

/** Where the phone is, in the coordinates of the map platform (GCJ-02). */
export interface UserLocation extends Coordinates {
  /** Accuracy in metres; absent when the device did not say. */
  accuracy?: number;
  /** For a position older than a minute: how many metres away the phone may be by now. */
  reach?: number;
  /** No position was available: this is a fixed point in the sales area. */
  isFallback?: boolean;
  /** When the position was cached; only set on positions from the cache. */
  timestamp?: number;
}

export type LocationListener = (location: UserLocation) => void;

const FALLBACK: UserLocation = { latitude: 39.4704, longitude: 75.9891, isFallback: true };

const ORDINARY_FIX = { timeout: 12_000, enableHighAccuracy: true, minAccuracy: 0, forceRefresh: false };
const FORCED_FIX = { timeout: 12_000, enableHighAccuracy: true, minAccuracy: 20, forceRefresh: true };
const PRECISE_FIX = { timeout: 15_000, enableHighAccuracy: true, minAccuracy: 50, forceRefresh: true };
/** The device should end a request by itself; after this extra time the app gives up on it. */
const OVERDUE_MS = 4_000;

const FRESH_FIX_MS = 600_000;
const FRESH_FALLBACK_MS = 60_000;
/** Age up to which a position is current: nobody drives to the next customer in so short a time. */
const PRESENT_MS = 60_000;
/** Distance that a user can have driven before a cached position expires. */
const DRIVEN_METRES = 10_000;
/** So soon after an exact position, the user can't have driven to another customer and gone inside. */
const STILL_INSIDE_MS = 180_000;
/** After that time, a cell tower's position farther away than this shows that the user has left. */
const NEAR_METRES = 1_000;
/** Pause after a failure before the device is asked again. */
const QUIET_MS = 60_000;
/** How long a cached position is kept when the new one is less than half as accurate. */
const BETTER_FIX_KEPT_MS = 120_000;
const ACCURATE_METRES = 100;

/** Request with a short time limit: indoors, the known position has to do. */
const PRESENT_FIX = { ...ORDINARY_FIX, timeout: 5_000, minAccuracy: ACCURATE_METRES };

const FIRST_ATTEMPT_AFTER_MS = 500;
const NEXT_ATTEMPT_AFTER_MS = 3_000;
const LISTENING_MS = 20_000;

const RATIONALE = {
  title: '定位权限',
  message: '需要定位权限，以便在地图上显示你所在的位置',
  buttonPositive: '允许',
  buttonNegative: '拒绝',
};

let lastFallbackAt = 0;
let listeners: LocationListener[] = [];
/** Null until the user has been asked since the app's start. */
let permitted: boolean | null = null;
/** The phone's permission status when the user refused. */
let allowedAtRefusal = false;

/** Coordinates near 0° come from devices without a fix; no customer is there. */
const isPosition = (value: unknown): value is UserLocation => {
  const { latitude, longitude } = (value ?? {}) as Partial<Coordinates>;
  return Math.abs(latitude ?? 0) > 0.1 && Math.abs(longitude ?? 0) > 0.1;
};

const cache = jsonEntry<UserLocation | null>('user_location_gcj02', {
  empty: () => null,
  accepts: isPosition,
  unreadableIsEmpty: true,
});

/**
 * Returns the phone's position. Never fails: without one, it returns a default marked `isFallback`. A listener
 * also gets a more accurate position that arrives later. With `force`, the device is asked for a new one.
 */
export function getUserLocation(force = false, listener?: LocationListener): Promise<UserLocation> {
  if (listener) listeners.push(listener);
  if (!force) return sharedLocation();
  sharedLocation.forget();
  return doGetUserLocation(true);
}

const sharedLocation = sharedRun(() =>
  doGetUserLocation(false).finally(() => {
    setTimeout(() => (listeners = []), LISTENING_MS);
  }),
);

/** Tells whether a position is younger than `ms` and more accurate than a cell tower's. */
export const isFreshFix = ({ timestamp = Date.now(), accuracy = 0 }: UserLocation, ms: number): boolean =>
  Date.now() - timestamp < ms && accuracy <= ACCURATE_METRES;

/**
 * Returns a position to store for the place where the user is now. Asks the device again if the known position
 * may be that of the previous customer, or comes from a cell tower.
 */
export async function getPresentLocation(listener?: LocationListener): Promise<UserLocation> {
  const known = await getUserLocation(false, listener);
  // If a cell tower has only confirmed the previous position, the satellites may have a new one by now.
  const isPresent = known.isFallback || (!known.reach && isFreshFix(known, PRESENT_MS));
  const fix = isPresent ? null : await fixFromDevice(PRESENT_FIX);
  return fix ? announce(fix) : known;
}

/** Offered to features; none calls it. */
export const getCurrentLocation = (listener?: LocationListener) => getUserLocation(true, listener);

/**
 * Locates the phone again at the user's request, and asks for the permission again. Keeps the cached position
 * for use indoors.
 */
export async function refreshLocation(listener?: LocationListener): Promise<UserLocation> {
  lastFallbackAt = 0;
  await ensureLocationPermission(true);
  return getUserLocation(true, listener);
}

/** Offered to features; none calls it. */
export const clearLocationCache = (): Promise<void> => cache.remove().catch(() => undefined);

/**
 * Asks for the permission once after each start of the app. Later calls return that answer, unless `force` is
 * set or the user has changed it in the phone's settings.
 */
export async function ensureLocationPermission(force = false): Promise<boolean> {
  if (force || permitted === null) return askPermission();
  const isChanged = !permitted && (await isAllowed()) !== allowedAtRefusal;
  return isChanged ? askPermission() : permitted;
}

/** Returns true also when only approximate positions are allowed, which aren't enough for the app. */
const isAllowed = () => checkPermission('location').catch(() => false);

export const isLocationPermissionDenied = (): boolean => permitted === false;

const askPermission = sharedRun(async () => {
  try {
    permitted = await requestPermission('location', RATIONALE);
  } catch (error) {
    console.warn('[Location] Permission request failed:', error);
    permitted = false;
  }
  if (!permitted) allowedAtRefusal = await isAllowed();
  return permitted;
});

async function doGetUserLocation(force: boolean): Promise<UserLocation> {
  try {
    const isNewlyPermitted = permitted === false && (await ensureLocationPermission());
    const cached = force || isNewlyPermitted ? null : await freshCache();
    if (cached) {
      tell(cached);
      const isGoodEnough = cached.isFallback || (cached.accuracy ?? Infinity) <= ACCURATE_METRES;
      if (!isGoodEnough && Date.now() - lastFallbackAt >= QUIET_MS) void tryPrecisePosition(1);
      return cached;
    }
    const fix = await fixFromDevice(force ? FORCED_FIX : ORDINARY_FIX);
    if (fix) return await announce(fix);
    const fallback = await announce(FALLBACK);
    void tryPrecisePosition(2);
    return fallback;
  } catch (error) {
    console.warn('[Location] Unexpected error:', error);
    return announce(FALLBACK);
  }
}

async function fixFromDevice(request: FixRequest): Promise<UserLocation | null> {
  if (!(await ensureLocationPermission())) {
    console.info('[Location] Permission not granted, skip positioning');
    return null;
  }
  try {
    return await getNativeLocation(request);
  } catch (error) {
    console.warn('[Location] Android native failed:', messageOf(error));
    return null;
  }
}

/** Looks for a more accurate position in the background, without dialogs, and passes it to the listeners. */
async function tryPrecisePosition(attempts: number): Promise<void> {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    await delay(attempt === 1 ? FIRST_ATTEMPT_AFTER_MS : NEXT_ATTEMPT_AFTER_MS);
    if (!(permitted ?? (await isAllowed()))) return;
    try {
      await announce(await getNativeLocation(PRECISE_FIX));
      return;
    } catch (error) {
      console.warn(`[Location] Background retry #${attempt} failed:`, messageOf(error));
    }
  }
}

async function getNativeLocation(request: FixRequest): Promise<UserLocation> {
  if (!nativeLocation) throw new Error('NativeLocation native module is not available');
  const limit = request.timeout + OVERDUE_MS;
  const answer = await withTimeout(
    nativeLocation.getCurrentPosition(request),
    limit,
    `NativeLocation timeout after ${limit}ms`,
  );
  if (!isPosition(answer)) throw new Error('NativeLocation 返回无效坐标');
  return { ...wgs84ToGcj02(answer.longitude, answer.latitude), accuracy: answer.accuracy, isFallback: false };
}

/**
 * Tells whether the last exact position is better than the new one. Indoors the phone may only get the position
 * of a cell tower; then the user is probably still where the last one was found.
 */
function isStillAtLastPosition(
  last: UserLocation | null,
  { accuracy = 0, ...tower }: UserLocation,
): last is UserLocation {
  if (!last || last.isFallback || accuracy <= Math.max(ACCURATE_METRES, last.accuracy ?? 0)) return false;
  const metres = distanceOf(tower, last);
  // In the country a cell tower covers the next village too: the user may have driven there.
  return metres <= reachOf(accuracy) && (metres <= NEAR_METRES || isFreshFix(last, STILL_INSIDE_MS));
}

/**
 * Returns the last position. Unless it is from the last minute, it may be off by as much as the tower allows.
 */
const confirmedBy = (tower: UserLocation, last: UserLocation): UserLocation =>
  last.reach ? { ...last, reach: reachOf(tower.accuracy) + distanceOf(tower, last) } : last;

async function announce(found: UserLocation): Promise<UserLocation> {
  const known = await freshCache();
  const location = isStillAtLastPosition(known, found) ? confirmedBy(found, known) : found;
  lastFallbackAt = location.isFallback ? Date.now() : 0;
  tell(location);
  // An unchanged position is not saved again: a new timestamp would make it look current at the next
  // customer.
  if (location !== known) await saveToCache(location);
  return location;
}

async function saveToCache(location: UserLocation): Promise<void> {
  await cache
    .change((cached) => (staysBetter(cached, location) ? cached : { ...location, timestamp: Date.now() }))
    .catch(() => undefined);
}

function tell(location: UserLocation): void {
  for (const listener of listeners) {
    try {
      listener(location);
    } catch {
      // the other listeners are still called
    }
  }
}

async function freshCache(): Promise<UserLocation | null> {
  const cached = await cache.read();
  if (!cached) return null;
  // A position without a timestamp comes from an earlier version, which cached only real positions. It may be
  // very old.
  if (cached.timestamp === undefined) return { ...cached, isFallback: false, reach: DRIVEN_METRES };
  const age = Date.now() - cached.timestamp;
  if (age >= (cached.isFallback ? FRESH_FALLBACK_MS : FRESH_FIX_MS)) return null;
  return age < PRESENT_MS ? cached : { ...cached, reach: DRIVEN_METRES };
}

function staysBetter(cached: UserLocation | null, next: UserLocation): boolean {
  if (!cached || cached.isFallback) return false;
  const age = Date.now() - (cached.timestamp ?? 0);
  if (next.isFallback) return age < FRESH_FIX_MS;
  if (!cached.accuracy || !next.accuracy || cached.reach) return false;
  return next.accuracy > cached.accuracy * 2 && age < BETTER_FIX_KEPT_MS;
}

/** Offered to features; none calls it. */
export function getAccuracyDescription(metres?: number): string {
  if (!metres) return '未知';
  if (metres < 10) return '极高精度';
  if (metres < 50) return '高精度';
  if (metres < 100) return '中精度';
  return metres < 500 ? '低精度' : '极低精度';
}
