import { expect, it, vi } from 'vitest';

import { outsideForTests } from '@/core/testing';
import { installNativeLocation } from '@/platform/nativeLocation/index.node';

import { FallbackForm } from './FallbackForm';
import { DEFAULT_START, type PickedLocation, pickIn } from './pickedLocation';
import { PlacePicking } from './PlacePicking';

const outside = await outsideForTests();

it('reports a failed location on opening, and never returns "未知位置" as an address', async () => {
  installNativeLocation(false);
  const picking = new PlacePicking();
  await picking.open(null);
  expect(picking.current()).toMatchObject({
    centre: DEFAULT_START,
    currentText: expect.stringContaining('定位失败'),
  });

  picking.select({ latitude: 39.4, longitude: 76.05, address: '未知位置' });
  expect(await picking.outcome()).toEqual({
    latitude: 39.4,
    longitude: 76.05,
    address: expect.stringContaining('疏勒县'),
  });
  outside.faults.refuse('GET /v3');
  expect(await picking.outcome()).toEqual({ latitude: 39.4, longitude: 76.05, address: '' });
});

it('returns a place without its address when the address lookup times out', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const release = outside.faults.hold('GET /v3');
  const place = { latitude: 39.4, longitude: 76.05 };
  const outcome = new PlacePicking().outcome({ ...place, address: '' });
  await vi.advanceTimersByTimeAsync(3000);
  expect(await outcome).toEqual({ ...place, address: '' });
  vi.useRealTimers();
  release();
});

it.each([{ latitude: '39' }, { latitude: 91 }, { address: {} }, { type: 'other' }])(
  'ignores a picked location with %o',
  (wrong) =>
    expect(
      pickIn({ type: 'locationSelected', latitude: 39, longitude: 76, address: '某路', ...wrong }),
    ).toBeNull(),
);

it.each([
  ['confirm', { latitude: '90.5' }, '请输入有效的经纬度'],
  ['confirm', { longitude: ' ' }, '请输入有效的经纬度'],
  ['locate', {}, '定位失败，请手动输入坐标'],
  ['search', { search: '月球' }, '未找到该地点'],
] as const)('the fallback form returns no location after %s with %o', async (action, texts, result) => {
  installNativeLocation(false);
  const reported: PickedLocation[] = [];
  const form = new FallbackForm(DEFAULT_START, (location) => reported.push(location));
  form.type(texts);
  await form[action]();
  expect([form.current().result, reported]).toEqual([result, []]);
});
