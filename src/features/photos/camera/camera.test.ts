import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { eventually } from '@/core/testing';
import { listFolder, writeBytes } from '@/platform/fileSystem';
import { locationReceiver } from '@/platform/nativeLocation/index.node';
import { getPhotoRecords } from '@/records/photos';

import { JPEG } from '../testing';
import { CameraPlace } from './CameraPlace';
import { type PendingImage, Shutter } from './Shutter';

/** The lookups of addresses, answered by the test in the order it likes. */
const lookups = vi.hoisted(() => [] as ((address: string) => void)[]);
vi.mock('@/features/maps', () => ({
  reverseGeocodeDetailed: () =>
    new Promise((resolve) => lookups.push((address) => resolve({ address, region: '喀什' }))),
}));

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  lookups.length = 0;
  await setAppMode('offline');
});
afterEach(() => void vi.useRealTimers());

describe('the place', () => {
  it('a late address never labels a newer position, and the clock stops behind another screen', async () => {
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
  ])('a refresh that fails after a fix (quiet: %s) ends in %s', async (quiet, status) => {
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
    'is captured at the second try',
    ({ onLoad }) => onLoad(vi.fn(works).mockImplementationOnce(fails)),
    '_wm.jpg',
  ],
  ['cannot be captured', ({ onLoad }) => onLoad(fails), '.jpg'],
  ['gives a file that is not there', ({ onLoad }) => onLoad(async () => 'file:///cache/gone.jpg'), '.jpg'],
  ['fails to load', ({ onError }) => onError(), '.jpg'],
  ['never loads', () => void vi.advanceTimersByTime(4500), '.jpg'],
])('one picture is kept when the view with the watermark %s', async (_, view, ending) => {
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
