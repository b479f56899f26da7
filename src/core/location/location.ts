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
  /** Metres; absent when the device did not say. */
  accuracy?: number;
  /** Of a position older than a minute, perhaps of the customer before: how many metres away the phone may be by now. */
  reach?: number;
  /** No position could be had: this is a fixed point of the sales area. */
  isFallback?: boolean;
  /** When it was kept, on positions read from the cache. */
  timestamp?: number;
}

export type LocationListener = (location: UserLocation) => void;

const FALLBACK: UserLocation = { latitude: 39.4704, longitude: 75.9891, isFallback: true };

const ORDINARY_FIX = { timeout: 12_000, enableHighAccuracy: true, minAccuracy: 0, forceRefresh: false };
const FORCED_FIX = { timeout: 12_000, enableHighAccuracy: true, minAccuracy: 20, forceRefresh: true };
const PRECISE_FIX = { timeout: 15_000, enableHighAccuracy: true, minAccuracy: 50, forceRefresh: true };
/** The device ends a request by itself; this is for one that does not. */
const OVERDUE_MS = 4_000;

const FRESH_FIX_MS = 600_000;
const FRESH_FALLBACK_MS = 60_000;
/** Nobody drives to the next customer in so short a time. */
const PRESENT_MS = 60_000;
/** The farthest that anybody drives while a position is kept. */
const DRIVEN_METRES = 10_000;
/** Nobody is inside at the next customer in so short a time. */
const BEHIND_DOOR_MS = 180_000;
/** Later, whom a radio mast puts farther from the last door is no longer behind it. */
const NEAR_METRES = 1_000;
/** After a failure the device is left in peace for so long. */
const QUIET_MS = 60_000;
/** A fix more than twice as exact is kept for so long against a new one. */
const BETTER_FIX_KEPT_MS = 120_000;
const ACCURATE_METRES = 100;

/** Soon over: indoors, the known position has to do. */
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
/** Null until it has been asked in this process. */
let permitted: boolean | null = null;
/** What the phone said of it at a refusal. */
let allowedAtRefusal = false;

/** Near 0° there are no customers, only devices without a fix. */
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
 * Never fails: what stands in for a missing position is marked `isFallback`. The listener also hears a more exact
 * fix that arrives after the answer. With `force` the device is asked for a fresh one.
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

/** Whether a position was found so short a time ago, and by more than a radio mast. */
export const isFreshFix = ({ timestamp = Date.now(), accuracy = 0 }: UserLocation, ms: number): boolean =>
  Date.now() - timestamp < ms && accuracy <= ACCURATE_METRES;

/**
 * For what is kept of this place: a position from ten minutes ago may be that of the customer before, and the first that
 * the phone finds that of a radio mast.
 */
export async function getPresentLocation(listener?: LocationListener): Promise<UserLocation> {
  const known = await getUserLocation(false, listener);
  // Where a radio mast has only confirmed the door before, the satellites may be there by now.
  const isPresent = known.isFallback || (!known.reach && isFreshFix(known, PRESENT_MS));
  const fix = isPresent ? null : await fixFromDevice(PRESENT_FIX);
  return fix ? announce(fix) : known;
}

/** Offered to features; none calls it. */
export const getCurrentLocation = (listener?: LocationListener) => getUserLocation(true, listener);

/** For a button "locate again": asks for the permission once more, and keeps what is known, for use indoors. */
export async function refreshLocation(listener?: LocationListener): Promise<UserLocation> {
  lastFallbackAt = 0;
  await ensureLocationPermission(true);
  return getUserLocation(true, listener);
}

/** Offered to features; none calls it. */
export const clearLocationCache = (): Promise<void> => cache.remove().catch(() => undefined);

/**
 * Asks once in the life of the process; later callers get that answer unless they force the question, or the user has
 * changed it in the phone's settings.
 */
export async function ensureLocationPermission(force = false): Promise<boolean> {
  if (force || permitted === null) return askPermission();
  const isChanged = !permitted && (await isAllowed()) !== allowedAtRefusal;
  return isChanged ? askPermission() : permitted;
}

/** Also for an approximate position, which is not enough here. */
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

/** Goes on after the answer, without any dialog; whoever listens hears what it finds. */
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

/** Indoors the phone may hear a radio mast alone: then the last door is the better place, while the user is behind it. */
function isBehind(door: UserLocation | null, { accuracy = 0, ...mast }: UserLocation): door is UserLocation {
  if (!door || door.isFallback || accuracy <= Math.max(ACCURATE_METRES, door.accuracy ?? 0)) return false;
  const metres = distanceOf(mast, door);
  // In the country a radio mast reaches as far as the next village: the user may have driven there.
  return metres <= reachOf(accuracy) && (metres <= NEAR_METRES || isFreshFix(door, BEHIND_DOOR_MS));
}

/** A door of this minute stays exact. From an earlier one the user is as far as the radio mast allows. */
const doorNear = (mast: UserLocation, door: UserLocation): UserLocation =>
  door.reach ? { ...door, reach: reachOf(mast.accuracy) + distanceOf(mast, door) } : door;

async function announce(found: UserLocation): Promise<UserLocation> {
  const known = await freshCache();
  const location = isBehind(known, found) ? doorNear(found, known) : found;
  lastFallbackAt = location.isFallback ? Date.now() : 0;
  tell(location);
  // With a new time, the door of this minute would still be exact at the next customer.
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
      // the others still hear it
    }
  }
}

async function freshCache(): Promise<UserLocation | null> {
  const cached = await cache.read();
  if (!cached) return null;
  // Without a time it comes from an earlier version, which kept real positions only. It may be of any day.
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
