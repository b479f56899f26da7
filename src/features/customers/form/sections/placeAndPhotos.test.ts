import { afterAll, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { startOutside } from '~server/testing';

import { delay } from '@/core/lib/async';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { storedEntries } from '@/platform/keyValue/index.node';
import { imageDialogs } from '@/platform/imagePicker/index.node';
import { installNativeLocation, locationReceiver } from '@/platform/nativeLocation/index.node';
import { permissionAnswers, permissionStates } from '@/platform/permissions/index.node';

import type { FormChanges } from '../customerFormState';
import type { FormSession } from '../FormSession';

const outside = await startOutside();
// The app reads the address of the services when its modules load.
process.env.EXPO_PUBLIC_OUTSIDE_BASE = outside.url;
const { collectWatermarkInfo, locate, photograph, pickPhotos } = await import('./placeAndPhotos');
const { COMPLETE, openFormForTests, quiet } = await import('../testing');
const { typedAddress } = await import('../formRules');
const { spotToSave, spotOf } = await import('@/features/maps');
const { getUserLocation } = await import('@/core/location/location');
const { readLocalCustomersRaw } = await import('@/records/customers');

beforeEach(() => {
  resetMemoryCaches();
  outside.faults.clear();
  quiet();
});
afterAll(() => outside.stop());

const image = (name: string) => ({ uri: `file:///cache/${name}.jpg`, width: 10, height: 10 });

// Must run first: a position that couldn't be found is searched for again in the background.
it('adds picked photos in order and looks up the position once', async () => {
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

it('the locate button asks again for a location permission that was denied', async () => {
  permissionStates.set('location', 'denied');
  await getUserLocation();
  permissionAnswers.set('location', 'granted');
  const { fields, alert, told } = openFormForTests();
  await locate(fields, alert);
  expect([told, fields.current().latitude]).toEqual([[], expect.any(Number)]);
});

it('the locate button queries the phone even shortly after a failed attempt', async () => {
  const failure = { latitude: 39.47, longitude: 75.99, isFallback: true, timestamp: Date.now() - 30_000 };
  storedEntries.set('user_location_gcj02', JSON.stringify(failure));
  const { fields, alert, told } = openFormForTests();
  await locate(fields, alert);
  expect([told, fields.current().latitude]).toEqual([[], expect.any(Number)]);
});

it.each([
  ['the locate button', locate],
  ['a new picture', photograph],
])("%s uses the phone's current position, not the one of five minutes ago", async (_, place) => {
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

it("the locate button keeps a customer's known position when there is no signal", async () => {
  await getUserLocation();
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 300_000 });
  onTestFinished(() => void vi.useRealTimers());
  locationReceiver.answer = () => Promise.reject(new Error('no signal'));
  const { fields, alert } = openFormForTests();
  fields.change({ latitude: 39.4, longitude: 75.99 });
  await locate(fields, alert);
  expect(fields.current()).toMatchObject({ latitude: 39.4, longitude: 75.99 });
});

it('the locate button fills in position, address and region', async () => {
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

it('keeps an address typed while locating, together with the position found', async () => {
  const { fields, alert } = openFormForTests();
  const release = holdPosition();
  const locating = locate(fields, alert);
  fields.change((form) => typedAddress(form, '胜利路 2 号'));
  release();
  await locating;
  expect(fields.current().address).toBe('胜利路 2 号');
  expect(spotToSave(fields.current())?.latitude).toBeCloseTo(39.47, 1);
});

it('keeps an address replaced during the address lookup, and drops the position found', async () => {
  const { fields, alert } = openFormForTests();
  fields.change({ address: '旧址', latitude: 38, longitude: 75 });
  const release = outside.faults.hold(/regeo/);
  const locating = locate(fields, alert);
  await expect.poll(() => fields.current().latitude).toBeCloseTo(39.47, 1);
  fields.change((form) => typedAddress(form, '胜利路 2 号'));
  release();
  await locating;
  expect(fields.current().address).toBe('胜利路 2 号');
  expect(spotOf(fields.current())).toBeNull();
});

const VILLAGE = '疏勒县塔孜洪乡3村';
const [DOOR, HOUSE] = [expect.closeTo(39.38, 2), 39.387];

/**
 * Opens an offline form at the customer's door; an `accuracy` of hundreds of metres is that of a cell tower.
 * `level` is how precisely the map platform knows the address; null without signal.
 */
function openAtDoor(accuracy: number, level: string | null, start: FormChanges) {
  storedEntries.set('app_mode', 'offline');
  const geocodes = [{ location: `76.05,${HOUSE}`, level }];
  if (level) outside.faults.answer(/geocode.geo/, 200, { status: '1', geocodes });
  else outside.faults.refuse(/geocode/);
  locationReceiver.answer = () => ({ latitude: 39.38, longitude: 76.05, accuracy });
  const opened = openFormForTests();
  opened.fields.change({ ...COMPLETE, ...start });
  return opened;
}
const PLACELESS = { address: '', latitude: null, longitude: null };

it.each<
  [string, typeof locate | null, accuracy: number, typed: string, level: string | null, latitude: unknown]
>([
  ["at the located door, if the address can't be looked up", locate, 10, VILLAGE, null, DOOR],
  ["at the photographed door, if the address can't be looked up", photograph, 10, VILLAGE, null, DOOR],
  ['nowhere, if only a picture from the album was added', pickPhotos, 10, VILLAGE, null, null],
  ['at the located door, if only its floor is added', locate, 10, '2楼', '门牌号', DOOR],
  ['at the typed house, if it is another one', locate, 10, VILLAGE, '门牌号', HOUSE],
  ['at the located door, if only the typed village is found', locate, 10, VILLAGE, '村庄', DOOR],
  ["nowhere, if the position is rough and the address can't be looked up", locate, 800, VILLAGE, null, null],
  ['at the typed house, if the position is rough', locate, 800, '2号', '门牌号', HOUSE],
  ['at the rough position, if only the village is found', locate, 800, '2号', '村庄', DOOR],
  ["where it was, if an addition to the address can't be looked up", null, 0, '，红门', null, 39.4],
])(
  'a customer whose address is typed last is placed %s',
  async (_, find, accuracy, typed, level, latitude) => {
    permissionStates.set('camera', 'granted');
    Object.assign(imageDialogs, { picks: [image('a')], photo: image('a') });
    const { session, fields, alert } = openAtDoor(accuracy, level, find ? PLACELESS : {});
    await find?.(fields, alert);
    await expect.poll(() => fields.current().latitude).toEqual(find ? DOOR : 39.4);
    const before = typed === VILLAGE ? '' : fields.current().address;
    for (const text of [before + typed[0]!, before + typed])
      fields.change((form) => typedAddress(form, text));
    await session.save();
    await expect.poll(readLocalCustomersRaw).toMatchObject([{ latitude }]);
  },
);

it.each([
  ['the typed house', '门牌号', HOUSE],
  ['the rough position, if only the village is found', '村庄', DOOR],
])(
  'a customer with a typed address and an imprecise indoor position is placed at %s',
  async (_, level, latitude) => {
    const { session, fields, alert, told } = openAtDoor(800, level, { ...PLACELESS, address: VILLAGE });
    await locate(fields, alert);
    expect([told, fields.current().address]).toEqual([[], VILLAGE]);
    await session.save();
    await expect.poll(readLocalCustomersRaw).toMatchObject([{ address: VILLAGE, latitude }]);
  },
);

const [GATE, HOME] = [39.385, 39.6];

it.each([
  ['located at the door stays there when a picture is taken at home', 10, '', HOME, DOOR],
  ['located roughly moves to the gate where a picture is taken', 800, '', GATE, expect.closeTo(GATE, 3)],
  [
    "located roughly doesn't move to the user's home when a picture is taken there",
    800,
    VILLAGE,
    HOME,
    HOUSE,
  ],
])('a customer %s', async (_, accuracy, address, pictured, latitude) => {
  const { session, fields, alert } = openAtDoor(accuracy, '门牌号', { ...PLACELESS, address });
  await locate(fields, alert);
  fields.change((form) => typedAddress(form, `${form.address}2楼`));
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 3 * 3_600_000 });
  onTestFinished(() => void vi.useRealTimers());
  locationReceiver.answer = () => ({ latitude: pictured, longitude: 76.05, accuracy: 10 });
  await collectWatermarkInfo(fields);
  await session.save();
  await expect.poll(readLocalCustomersRaw).toMatchObject([{ latitude }]);
});

it.each<[string, (session: FormSession) => Promise<{ editId?: string }>]>([
  [
    'a draft',
    async (session) => {
      await session.saveDraft();
      return { editId: (await readLocalCustomersRaw())[0]!.id };
    },
  ],
  ['an interrupted form', (session) => session.interrupt().then(() => ({}))],
])('%s remembers that its position is only that of a cell tower', async (_, leave) => {
  const { session, fields, alert } = openAtDoor(800, null, { ...PLACELESS, address: VILLAGE });
  await session.load();
  await locate(fields, alert);
  const next = openFormForTests(await leave(session));
  await next.session.load();
  outside.faults.clear();
  const geocodes = [{ location: `76.05,${HOUSE}`, level: '村庄' }];
  outside.faults.answer(/geocode.geo/, 200, { status: '1', geocodes });
  await next.session.save();
  await expect.poll(readLocalCustomersRaw).toMatchObject([{ address: VILLAGE, latitude: DOOR }]);
});

it('keeps a region chosen during the address lookup', async () => {
  const { fields, alert } = openFormForTests();
  const release = outside.faults.hold(/regeo/);
  const locating = locate(fields, alert);
  fields.change({ region: '疏勒县' });
  release();
  await locating;
  expect(fields.current()).toMatchObject({ address: expect.stringMatching(/^喀什市/), region: '疏勒县' });
});

it.each([
  ['the album', 'before', false],
  ['the album', 'during the lookup', false],
  ['the camera', 'before', true],
  ['the camera near a cell tower', 'before', false],
])('a picture from %s gives its position to an address typed %s: %s', async (source, when, isUsed) => {
  permissionStates.set('camera', 'granted');
  Object.assign(imageDialogs, { picks: [image('a')], photo: image('a') });
  const { fields, alert } = openFormForTests();
  const type = () => fields.change((form) => typedAddress(form, '胜利路 2 号'));
  if (source.endsWith('cell tower'))
    locationReceiver.answer = () => ({ latitude: 39.47, longitude: 75.99, accuracy: 800 });
  const release = holdPosition();
  if (when === 'before') type();
  await (source === 'the album' ? pickPhotos : photograph)(fields, alert);
  if (when !== 'before') {
    await expect.poll(() => locationReceiver.requests.length).toBe(1);
    type();
  }
  release();
  await delay(20);
  expect(fields.current().address).toBe('胜利路 2 号');
  const latitude = isUsed ? expect.closeTo(39.47, 1) : null;
  await expect.poll(() => spotToSave(fields.current())?.latitude ?? null).toEqual(latitude);
});

it('reports a failed location and leaves the form unchanged', async () => {
  installNativeLocation(false);
  const { fields, alert, told } = openFormForTests();
  fields.change({ address: '人民路' });
  await locate(fields, alert);
  expect(told).toEqual(['定位失败：请检查网络或稍后重试']);
  expect(fields.current()).toMatchObject({ address: '人民路', latitude: null });
});
