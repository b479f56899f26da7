import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { startOutside } from '~server/testing';

import { delay } from '@/core/lib/async';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { imageDialogs } from '@/platform/imagePicker/index.node';
import { installNativeLocation, locationReceiver } from '@/platform/nativeLocation/index.node';
import { permissionAnswers, permissionStates } from '@/platform/permissions/index.node';

const outside = await startOutside();
// The app reads the address of the services when its modules load.
process.env.EXPO_PUBLIC_OUTSIDE_BASE = outside.url;
const { locate, photograph, pickPhotos } = await import('./placeAndPhotos');
const { openFormForTests, quiet } = await import('../testing');
const { typedAddress } = await import('../formRules');
const { getUserLocation } = await import('@/core/location/location');

beforeEach(() => {
  resetMemoryCaches();
  outside.faults.clear();
  quiet();
});
afterAll(() => outside.stop());

const image = (name: string) => ({ uri: `file:///cache/${name}.jpg`, width: 10, height: 10 });

// First: a place that could not be found is looked for again behind the test.
it('photos join the form in their order and tell it once where it is', async () => {
  const { fields, alert, told } = openFormForTests();
  imageDialogs.picks = ['a', 'b', 'c'].map(image);
  await pickPhotos(fields, alert);
  expect(fields.current().sitePhotos).toEqual(['a', 'b', 'c'].map((name) => image(name).uri));
  await expect.poll(() => fields.current().address).toContain('喀什市');
  expect(fields.current().latitude).toEqual(expect.any(Number));
  expect(locationReceiver.requests).toHaveLength(1);

  permissionStates.set('camera', 'denied');
  await photograph(fields, alert);
  expect(told).toEqual(['权限不足：请授权相机权限']);
});

it('the button for the present place asks once more for a permission that was refused', async () => {
  permissionStates.set('location', 'denied');
  await getUserLocation();
  permissionAnswers.set('location', 'granted');
  const { fields, alert, told } = openFormForTests();
  await locate(fields, alert);
  expect([told, fields.current().latitude]).toEqual([[], expect.any(Number)]);
});

it.each([
  ['the button for the present place', locate],
  ['a picture just taken', photograph],
])('%s puts a new customer where the phone is, not where it was five minutes ago', async (_, place) => {
  permissionStates.set('camera', 'granted');
  imageDialogs.photo = image('a');
  await getUserLocation();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 });
  onTestFinished(() => void vi.useRealTimers());
  locationReceiver.answer = () => ({ latitude: 39.38, longitude: 76.05, accuracy: 10 });
  const { fields, alert } = openFormForTests();
  await place(fields, alert);
  await expect.poll(() => fields.current().latitude).toBeCloseTo(39.38, 2);
});

it('the button for the present place, pressed in a cellar, leaves a known customer where they are', async () => {
  await getUserLocation();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 });
  onTestFinished(() => void vi.useRealTimers());
  locationReceiver.answer = () => Promise.reject(new Error('no signal'));
  const { fields, alert } = openFormForTests();
  fields.change({ latitude: 39.4, longitude: 75.99 });
  await locate(fields, alert);
  expect(fields.current()).toMatchObject({ latitude: 39.4, longitude: 75.99 });
});

it('the button for the present place fills in position, address and region', async () => {
  const { fields, alert } = openFormForTests();
  await locate(fields, alert);
  const { latitude, address, region } = fields.current();
  expect(latitude).toBeCloseTo(39.47, 1);
  expect([address.startsWith('喀什市'), region]).toEqual([true, '喀什市']);

  fields.change({ address: '人民路', latitude: null, longitude: null });
  outside.faults.refuse(/regeo/);
  await locate(fields, alert);
  expect(fields.current()).toMatchObject({ address: '人民路', latitude: expect.any(Number) });
});

function holdPosition(): () => void {
  const { answer } = locationReceiver;
  let release = () => {};
  const released = new Promise<void>((resolve) => (release = resolve));
  locationReceiver.answer = (request) => released.then(() => answer(request));
  return release;
}

it.each([
  ['position', holdPosition],
  ['address', () => outside.faults.hold(/regeo/)],
])('an address typed while the %s is looked for stays, and keeps the position out', async (what, hold) => {
  const { fields, alert } = openFormForTests();
  fields.change({ address: '旧址', latitude: 38, longitude: 75 });
  const release = hold();
  const locating = locate(fields, alert);
  await expect.poll(() => fields.current().latitude).toBeCloseTo(what === 'address' ? 39.47 : 38, 1);
  fields.change((form) => typedAddress(form, '胜利路 2 号'));
  release();
  await locating;
  expect(fields.current()).toMatchObject({ address: '胜利路 2 号', latitude: null, longitude: null });
});

it('a region chosen while the place is looked for stays beside the address that is found', async () => {
  const { fields, alert } = openFormForTests();
  const release = outside.faults.hold(/regeo/);
  const locating = locate(fields, alert);
  fields.change({ region: '疏勒县' });
  release();
  await locating;
  expect(fields.current()).toMatchObject({ address: expect.stringMatching(/^喀什市/), region: '疏勒县' });
});

it.each([
  ['the album', 'before', null],
  ['the album', 'while the position is looked for', null],
  ['the camera', 'before', expect.closeTo(39.47, 1)],
])('a picture from %s, an address typed %s: the latitude is %s', async (source, when, latitude) => {
  permissionStates.set('camera', 'granted');
  Object.assign(imageDialogs, { picks: [image('a')], photo: image('a') });
  const { fields, alert } = openFormForTests();
  const type = () => fields.change((form) => typedAddress(form, '胜利路 2 号'));
  const release = holdPosition();
  if (when === 'before') type();
  await (source === 'the camera' ? photograph : pickPhotos)(fields, alert);
  if (when !== 'before') {
    await expect.poll(() => locationReceiver.requests.length).toBe(1);
    type();
  }
  release();
  await delay(20);
  await expect.poll(() => fields.current()).toMatchObject({ address: '胜利路 2 号', latitude });
});

it('without a position nothing changes but the user hears of it', async () => {
  installNativeLocation(false);
  const { fields, alert, told } = openFormForTests();
  fields.change({ address: '人民路' });
  await locate(fields, alert);
  expect(told).toEqual(['定位失败：请检查网络或稍后重试']);
  expect(fields.current()).toMatchObject({ address: '人民路', latitude: null });
});
