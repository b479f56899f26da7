import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { delay } from '@/core/lib/async';
import { getUserLocation } from '@/core/location/location';
import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { fileFaults, listFolder, writeBytes } from '@/platform/fileSystem/index.node';
import { keyValue } from '@/platform/keyValue';
import { locationReceiver } from '@/platform/nativeLocation/index.node';
import { isStorageFull } from '@/platform/shared/storageFull';
import { getLocalPhotoRecordsOnly, getPhotoRecords } from '@/records/photos';

import { JPEG } from '../testing';
import { CameraPlace } from './CameraPlace';
import { type PendingImage, Shutter } from './Shutter';

/** Pending address lookups, which the test answers in any order. */
const lookups = vi.hoisted(() => [] as ((address: string) => void)[]);
vi.mock('@/features/maps', () => ({
  reverseGeocodeDetailed: () =>
    new Promise((resolve) => lookups.push((address) => resolve({ address, region: '喀什' }))),
}));

const company = await companyForTests();

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  lookups.length = 0;
  await setAppMode('offline');
});
afterEach(() => void vi.useRealTimers());

describe("the camera's location", () => {
  it('never labels a newer position with a late address, and stops its clock when closed', async () => {
    let latitude = 39;
    locationReceiver.answer = () => ({ latitude: ++latitude, longitude: 76, accuracy: 5 });
    const place = new CameraPlace();
    const leave = place.follow();
    await eventually(() => expect(lookups).toHaveLength(2));
    vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
    lookups[1]!('新路');
    lookups[0]!('旧路');
    await vi.advanceTimersByTimeAsync(0);
    expect(place.current()).toMatchObject({ location: { address: '新路' }, info: { address: '新路' } });
    expect(vi.getTimerCount()).toBe(1);
    leave();
    expect(vi.getTimerCount()).toBe(0);
  });

  it.each([
    [true, 'success'],
    [false, 'failed'],
  ])('a failed refresh after a successful one (quiet: %s) ends with the status %s', async (quiet, status) => {
    const place = new CameraPlace();
    await place.refreshCameraLocation();
    locationReceiver.answer = () => Promise.reject(new Error('no fix'));
    await place.refreshCameraLocation({ force: true, quiet });
    expect(place.current()).toMatchObject({ status, isPermitted: quiet });
  });
});

const inCache = async (name: string) => {
  await writeBytes(`file:///cache/${name}`, JPEG);
  return `file:///cache/${name}`;
};
const works = () => inCache('captured.jpg');
const fails = () => Promise.reject(new Error('no room'));

it.each<[string, (image: PendingImage) => void, string]>([
  ['is captured', ({ onLoad }) => onLoad(works), '_wm.jpg'],
  [
    'is captured on the second try',
    ({ onLoad }) => onLoad(vi.fn(works).mockImplementationOnce(fails)),
    '_wm.jpg',
  ],
  ['cannot be captured', ({ onLoad }) => onLoad(fails), '.jpg'],
  ['returns a missing file', ({ onLoad }) => onLoad(async () => 'file:///cache/gone.jpg'), '.jpg'],
  ['fails to load', ({ onError }) => onError(), '.jpg'],
  ['never loads', () => void vi.advanceTimersByTime(4500), '.jpg'],
])('keeps exactly one picture when the watermarked view %s', async (_, view, ending) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  const shutter = new Shutter(new CameraPlace());
  const taking = shutter.takePhoto({ takePicture: () => inCache('still.jpg') }, true);
  await eventually(() => expect(shutter.current().pending).not.toBeNull());
  view(shutter.current().pending!);
  const name = `photo_${(await taking)!.id}${ending}`;
  expect(await getPhotoRecords()).toMatchObject([
    { photoUri: expect.stringContaining(name), latitude: null },
  ]);
  expect(await listFolder('file:///documents/photos/')).toEqual([name]);
  expect(await listFolder('file:///cache/')).toEqual([]);
  expect(shutter.current()).toEqual({ isCapturing: false, pending: null });
});

it('a photo taken before its address is known still gets it', async () => {
  const place = new CameraPlace();
  const leave = place.follow();
  const taking = new Shutter(place).takePhoto({ takePicture: () => inCache('still.jpg') }, false);
  await eventually(() => expect(lookups).not.toEqual([]));
  lookups[0]!('人民东路12号');
  expect(await taking).toMatchObject({ address: '人民东路12号' });
  leave();
});

it.each([
  ['the previous customer, five minutes away by car', 5],
  ['the rough position that is found first after a longer drive', 15],
])("a photo doesn't get the address of %s", async (_, minutes) => {
  await getUserLocation();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
  const first = minutes > 10 ? [{ latitude: 39.9, longitude: 76, accuracy: 800 }] : [];
  locationReceiver.answer = async () => {
    if (first.length > 0) return first.pop()!;
    await delay(1_800);
    return { latitude: 40, longitude: 76, accuracy: 9 };
  };
  const place = new CameraPlace();
  const leave = place.follow();
  await eventually(() => expect(lookups).toHaveLength(1));
  lookups[0]!('旧路');
  const taking = new Shutter(place).takePhoto({ takePicture: () => inCache('still.jpg') }, false);
  await eventually(() => expect(lookups.length).toBeGreaterThan(1));
  lookups[1]!('新路');
  expect(await taking).toMatchObject({ address: '新路' });
  leave();
});

it('a photo taken without signal marks an old position as inexact', async () => {
  const place = new CameraPlace();
  await place.refreshCameraLocation();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 });
  locationReceiver.answer = () => Promise.reject(new Error('no signal'));
  await place.refreshCameraLocation();
  const photo = await new Shutter(place).takePhoto({ takePicture: () => inCache('still.jpg') }, false);
  expect([photo!.latitude, photo!.accuracy]).toEqual([expect.closeTo(39.47, 1), 10_000]);
});

const FULL = new Error('database or disk is full (code 13 SQLITE_FULL)');

it.each<[string, boolean, () => unknown]>([
  ['picture', false, () => (fileFaults.fail = (work, uri) => work === 'write' && uri.includes('/photos/'))],
  ['record', true, () => vi.spyOn(keyValue, 'set').mockRejectedValue(FULL)],
])("keeps no file and sends nothing when the phone can't store the %s", async (_, isFull, refuse) => {
  await setAppMode('network');
  await signInOnPhone(company, '13900000005');
  const before = company.requests.length;
  refuse();
  const taking = new Shutter(new CameraPlace()).takePhoto({ takePicture: () => inCache('still.jpg') }, false);
  expect(isStorageFull(await taking.catch((error: unknown) => error))).toBe(isFull);
  vi.restoreAllMocks();
  fileFaults.fail = null;
  expect(await listFolder('file:///documents/photos/')).toEqual([]);
  expect(await listFolder('file:///cache/')).toEqual([]);
  expect(await getLocalPhotoRecordsOnly()).toEqual([]);
  expect(company.requests.slice(before).filter(({ method }) => method === 'POST')).toEqual([]);
});

it('takes a photo without waiting for its upload to be answered', async () => {
  await setAppMode('network');
  await signInOnPhone(company, '13900000005');
  const release = company.faults.hold(/./);
  const taken = await new Shutter(new CameraPlace()).takePhoto(
    { takePicture: () => inCache('still.jpg') },
    false,
  );
  expect(await getLocalPhotoRecordsOnly()).toMatchObject([{ id: taken!.id }]);
  release();
  await eventually(async () =>
    expect(await getLocalPhotoRecordsOnly()).toMatchObject([{ metaSynced: true }]),
  );
});
