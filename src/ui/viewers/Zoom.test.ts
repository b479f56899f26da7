import { beforeEach, expect, it } from 'vitest';
import { Zoom, type Transform } from './Zoom';

let drawn: Transform;
let changes: boolean[];
let zoom: Zoom;

beforeEach(() => {
  changes = [];
  zoom = new Zoom((transform) => (drawn = transform));
  zoom.start({ minScale: 1, maxScale: 5, onZoomChange: (zoomed) => changes.push(zoomed) });
  zoom.layout(400, 800);
});

/** Returns two fingers, one below the other, with this distance between them. */
const pair = (apart: number) => [
  { pageX: 100, pageY: 100 },
  { pageX: 100, pageY: 100 + apart },
];
const one = (pageX: number, pageY = 100) => [{ pageX, pageY }];

function pinchTo(scale: number) {
  zoom.grab(pair(100));
  zoom.move(pair(100 * scale));
}
function tap(at: number, pageX = 200, from = pageX) {
  zoom.touchStart(one(from));
  return zoom.touchEnd(0, { pageX, pageY: 100 }, at);
}

it.each([
  [7, 5],
  [0.4, 1],
  [1.04, 1],
  [1.06, 1.06],
])('a pinch to scale %f ends at scale %f', (wanted, scale) => {
  pinchTo(wanted);
  zoom.release();
  expect(drawn.scale).toBeCloseTo(scale);
});

it('one finger moves a zoomed picture to its edges, and leaves an unzoomed one to the pager', () => {
  expect([zoom.wants(1), zoom.wants(2)]).toEqual([false, true]);
  pinchTo(2);
  zoom.release();
  expect(zoom.wants(1)).toBe(true);
  zoom.grab(one(300));
  zoom.move(one(150));
  expect(drawn).toMatchObject({ x: -150, y: 0 });
  zoom.move(one(-400, -900));
  expect(drawn).toMatchObject({ x: -200, y: -400 });
  pinchTo(0.75);
  zoom.release();
  expect(drawn).toEqual({ scale: 1.5, x: -100, y: -200 });
  expect(changes).toEqual([true]);
});

it('continues without a jump when a second finger is lifted or put down', () => {
  pinchTo(2);
  zoom.move(one(330, 500));
  expect(drawn).toEqual({ scale: 2, x: 0, y: 0 });
  zoom.move(one(340, 500));
  expect(drawn.x).toBe(10);
  zoom.move(pair(300));
  expect(drawn.scale).toBe(2);
  zoom.move(pair(450));
  expect(drawn.scale).toBe(3);
});

it('two quick taps at one place zoom in, and out again', () => {
  expect(tap(1000)).toBeNull();
  expect(tap(1250, 220)).toBe(true);
  expect(drawn.scale).toBe(2.5);
  expect(tap(1400)).toBeNull();
  expect(tap(1500)).toBe(false);
  expect(drawn).toEqual({ scale: 1, x: 0, y: 0 });
  expect(changes).toEqual([true, false]);
});

it.each([
  ['too late', () => tap(1350)],
  ['too far away', () => tap(1100, 240)],
  ['the end of a drag', () => tap(1100, 200, 300)],
  [
    'the end of a pinch',
    () => (zoom.touchStart(pair(50)), zoom.touchEnd(0, { pageX: 200, pageY: 100 }, 1100)),
  ],
])('a second tap does not count when it is %s', (_, second) => {
  tap(1000);
  expect(second()).toBeNull();
  expect(drawn.scale).toBe(1);
});

it('resets for another picture, and never exceeds the maximum scale', () => {
  pinchTo(3);
  zoom.start({ minScale: 1, maxScale: 2, onZoomChange: (zoomed) => changes.push(zoomed) });
  expect(drawn).toEqual({ scale: 1, x: 0, y: 0 });
  tap(1000);
  tap(1100);
  expect(drawn.scale).toBe(2);
  expect(changes).toEqual([true, false, true]);
});
