import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { locationReceiver } from '@/platform/nativeLocation/index.node';
import { askedPermissions, permissionAnswers, permissionStates } from '@/platform/permissions/index.node';

import { wgs84ToGcj02 } from './gcj02';
import type * as Location from './location';

const CACHE = 'user_location_gcj02';
const MINUTE = 60_000;
const FIX = { latitude: 39.916527, longitude: 116.397128, accuracy: 30 };
const SHIFTED = { latitude: 39.91793074924595, longitude: 116.40337249402477 };
const FALLBACK = { latitude: 39.4704, longitude: 75.9891, isFallback: true };

/** Imported anew for each test, like an app start, because the module remembers permission and failures. */
let location: typeof Location;
let processes = 0;

beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], now: 1_772_672_400_000 });
  location = (await import(/* @vite-ignore */ `./location.ts?process=${++processes}`)) as typeof Location;
  locationReceiver.answer = () => FIX;
});

afterEach(() => vi.useRealTimers());

const cached = () => JSON.parse(storedEntries.get(CACHE) ?? 'null') as object | null;
const keep = (accuracy: number | undefined, minutesAgo: number, more = {}) =>
  storedEntries.set(
    CACHE,
    JSON.stringify({
      ...SHIFTED,
      accuracy,
      isFallback: false,
      timestamp: Date.now() - minutesAgo * MINUTE,
      ...more,
    }),
  );
const failing = () => {
  throw new Error('no satellites');
};

it('converts coordinates only in China, where maps are shifted', () => {
  expect(wgs84ToGcj02(FIX.longitude, FIX.latitude)).toEqual(SHIFTED);
  expect(wgs84ToGcj02(10, 50)).toEqual({ latitude: 50, longitude: 10 });
});

it('asks the device once for simultaneous callers, and caches the position', async () => {
  const [one, other] = await Promise.all([location.getUserLocation(), location.getUserLocation()]);
  expect(one).toEqual({ ...SHIFTED, accuracy: 30, isFallback: false });
  expect(other).toEqual(one);
  expect(locationReceiver.requests).toEqual([
    { timeout: 12_000, enableHighAccuracy: true, minAccuracy: 0, forceRefresh: false },
  ]);
  expect(cached()).toEqual({ ...one, timestamp: Date.now() });
});

it.each([
  ['found 9 minutes ago', 0, 9, {}],
  ['found 11 minutes ago', 1, 11, {}],
  ['stored by an earlier app version', 0, 0, { timestamp: undefined }],
  ['that is invalid', 1, 0, { latitude: 0.05 }],
])('with a cached position %s, asks the device %d times', async (_, requests, minutesAgo, more) => {
  keep(30, minutesAgo, more);
  expect(await location.getUserLocation()).toMatchObject(SHIFTED);
  expect(locationReceiver.requests).toHaveLength(requests);
});

it.each<[string, minutesAgo: number, answer: () => typeof FIX, accuracy: number]>([
  ['from the cache half a minute after the last one', 0.5, () => FIX, 20],
  ['from the device after five minutes', 5, () => FIX, 30],
  ['from the cache if the device finds only a rough one nearby', 5, () => ({ ...FIX, accuracy: 800 }), 20],
  [
    'from the device if it is ten kilometres away, however rough',
    5,
    () => ({ ...FIX, latitude: 40, accuracy: 800 }),
    800,
  ],
  ['from the cache if the device finds none', 5, failing, 20],
])('takes the current position %s', async (_, minutesAgo, answer, accuracy) => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  locationReceiver.answer = answer;
  keep(20, minutesAgo);
  expect(await location.getPresentLocation()).toMatchObject({ accuracy, isFallback: false });
  expect(await location.getUserLocation()).toMatchObject({ accuracy, isFallback: false });
  vi.restoreAllMocks();
});

it("doesn't use a cached position without a time as the current one", async () => {
  keep(20, 0, { timestamp: undefined });
  expect(await location.getPresentLocation()).toMatchObject({ accuracy: 30 });
  expect(cached()).toMatchObject({ accuracy: 30, timestamp: Date.now() });
});

it('waits briefly for the exact position when the device first gives a rough one', async () => {
  const fixes = [{ ...FIX, latitude: 39.92, accuracy: 800 }, FIX];
  locationReceiver.answer = () => fixes.shift()!;
  expect(await location.getPresentLocation()).toMatchObject({ ...SHIFTED, accuracy: 30 });
});

it('returns a rough cached position at once, and reports the exact one later', async () => {
  keep(150, 1);
  const heard: (number | undefined)[] = [];
  const { accuracy } = await location.getUserLocation(false, (found) => heard.push(found.accuracy));
  expect(accuracy).toBe(150);
  await vi.advanceTimersByTimeAsync(499);
  expect(locationReceiver.requests).toHaveLength(0);
  await vi.advanceTimersByTimeAsync(1);
  await vi.waitFor(() => expect(cached()).toMatchObject({ accuracy: 30 }));
  expect(heard).toEqual([150, 30]);
  expect(locationReceiver.requests).toMatchObject([{ timeout: 15_000, minAccuracy: 50, forceRefresh: true }]);
});

it('uses a fallback when locating fails, retries twice, then pauses for a minute', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  locationReceiver.answer = failing;
  expect(await location.getUserLocation()).toEqual(FALLBACK);
  await vi.advanceTimersByTimeAsync(500);
  await vi.waitFor(() => expect(locationReceiver.requests).toHaveLength(2));
  await vi.advanceTimersByTimeAsync(3_000);
  await vi.waitFor(() => expect(locationReceiver.requests).toHaveLength(3));
  expect(await location.getUserLocation()).toMatchObject(FALLBACK);
  await vi.advanceTimersByTimeAsync(50_000);
  expect(locationReceiver.requests).toHaveLength(3);

  locationReceiver.answer = () => FIX;
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await location.getUserLocation()).toMatchObject(SHIFTED);
  vi.restoreAllMocks();
});

it('never locates without permission, and asks for permission only once unless forced', async () => {
  permissionStates.set('location', 'denied');
  expect(await location.getUserLocation()).toEqual(FALLBACK);
  expect(await location.ensureLocationPermission()).toBe(false);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(locationReceiver.requests).toHaveLength(0);
  expect(askedPermissions).toHaveLength(1);
  expect(location.isLocationPermissionDenied()).toBe(true);

  permissionAnswers.set('location', 'granted');
  expect(await location.ensureLocationPermission(true)).toBe(true);
  expect(askedPermissions).toHaveLength(2);
});

it('locates the user as soon as permission is granted in the settings', async () => {
  permissionStates.set('location', 'denied');
  expect(await location.getUserLocation()).toEqual(FALLBACK);
  permissionStates.set('location', 'granted');
  expect(await location.getUserLocation()).toMatchObject(SHIFTED);
});

it.each([
  [1, 10],
  [3, 50],
])(
  'a forced update with a rough position after %d min leaves %d m accuracy in the cache',
  async (minutesAgo, kept) => {
    keep(10, minutesAgo);
    locationReceiver.answer = () => ({ ...FIX, accuracy: 50 });
    expect(await location.getUserLocation(true)).toMatchObject({ accuracy: 50 });
    expect(locationReceiver.requests).toMatchObject([{ minAccuracy: 20, forceRefresh: true }]);
    expect(cached()).toMatchObject({ accuracy: kept });
  },
);

it('keeps the last exact position indoors, despite rough or failed updates', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  keep(20, 5);
  locationReceiver.answer = () => ({ ...FIX, accuracy: 900 });
  expect(await location.getUserLocation(true)).toMatchObject({ accuracy: 20 });
  await vi.advanceTimersByTimeAsync(8 * MINUTE);
  locationReceiver.answer = failing;
  expect(await location.getUserLocation(true)).toEqual(FALLBACK);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(await location.getUserLocation()).toMatchObject({ accuracy: 20 });
  vi.restoreAllMocks();
});

it('treats the last exact position as exact for a minute, despite rough updates', async () => {
  keep(5, 0);
  locationReceiver.answer = () => ({ ...FIX, accuracy: 800 });
  const reaches = [];
  for (let asked = 0; asked < 3; asked++) {
    reaches.push((await location.getUserLocation(true)).reach);
    await vi.advanceTimersByTimeAsync(40_000);
  }
  expect(reaches).toEqual([undefined, undefined, 1_600]);
});

it('replaces a position kept indoors with the next exact one, even if less accurate', async () => {
  keep(5, 5);
  locationReceiver.answer = () => ({ ...FIX, accuracy: 800 });
  expect(await location.getUserLocation(true)).toMatchObject({ accuracy: 5 });
  locationReceiver.answer = () => FIX;
  await location.getUserLocation(true);
  expect(cached()).toMatchObject({ accuracy: 30 });
});

it.each([
  ['uses the exact one after two minutes', 2, 5],
  ['uses the rough one after five minutes', 5, 1_200],
])('when a rough position is far from the last exact one, %s', async (_, minutesAgo, accuracy) => {
  keep(5, minutesAgo);
  locationReceiver.answer = () => ({ ...FIX, latitude: FIX.latitude + 0.015, accuracy: 1_200 });
  expect(await location.getPresentLocation()).toMatchObject({ accuracy });
});

it('returns the new exact position when asked again after a rough one', async () => {
  keep(5, 5);
  locationReceiver.answer = () => ({ ...FIX, accuracy: 800 });
  expect(await location.getPresentLocation()).toMatchObject({ accuracy: 5 });
  locationReceiver.answer = () => FIX;
  expect(await location.getPresentLocation()).toMatchObject({ accuracy: 30 });
});

it("uses the fallback position when the device doesn't answer in time", async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => undefined);
  locationReceiver.answer = () => new Promise(() => undefined);
  const answer = location.getUserLocation();
  await vi.waitFor(() => expect(locationReceiver.requests).toHaveLength(1));
  await vi.advanceTimersByTimeAsync(16_000);
  expect(await answer).toEqual(FALLBACK);
  expect(warned).toHaveBeenCalledWith(
    '[Location] Android native failed:',
    'NativeLocation timeout after 16000ms',
  );
  vi.restoreAllMocks();
});
