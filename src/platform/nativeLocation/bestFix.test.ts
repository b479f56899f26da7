import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { bestFix, type FixSource } from './bestFix';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Reports a position with each accuracy after the given time, and then fails if `failsAfter` is set. */
const source =
  (accuracies: Record<number, number>, failsAfter?: number): FixSource =>
  (heard, failed) => {
    const timers = Object.entries(accuracies).map(([after, accuracy]) =>
      setTimeout(() => heard({ latitude: 39, longitude: 75, accuracy }), Number(after)),
    );
    if (failsAfter !== undefined) timers.push(setTimeout(() => failed(new Error('off')), failsAfter));
    return () => timers.forEach(clearTimeout);
  };

it.each<[string, FixSource[], minAccuracy: number, at: number, accuracy: number]>([
  ['takes the first position when any will do', [source({ 100: 900, 200: 5 })], 0, 100, 900],
  [
    'waits for a position that is accurate enough',
    [source({ 100: 900, 300: 20 }), source({ 200: 50 })],
    20,
    300,
    20,
  ],
  ['returns the best position so far at the time limit', [source({ 100: 35, 200: 60 })], 20, 12_000, 35],
  [
    'returns the best position once all sources have failed',
    [source({}, 50), source({ 100: 60 }, 150)],
    20,
    150,
    60,
  ],
])('%s', async (_, sources, minAccuracy, at, accuracy) => {
  const start = Date.now();
  const answer = bestFix(sources, { timeout: 12_000, minAccuracy }).then((fix) => [
    Date.now() - start,
    fix.accuracy,
  ]);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await answer).toEqual([at, accuracy]);
  expect(vi.getTimerCount()).toBe(0);
});

it('fails when no position arrives in time', async () => {
  const failure = expect(bestFix([source({})], { timeout: 500, minAccuracy: 0 })).rejects.toThrow('500ms');
  await vi.advanceTimersByTimeAsync(500);
  await failure;
});
