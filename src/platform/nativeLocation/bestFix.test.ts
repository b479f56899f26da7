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

it.each([
  {
    name: 'takes the first position when any will do',
    sources: [source({ 100: 900, 200: 5 })],
    minAccuracy: 0,
    at: 100,
    accuracy: 900,
  },
  {
    name: 'waits for one that is accurate enough',
    sources: [source({ 100: 900, 300: 20 }), source({ 200: 50 })],
    minAccuracy: 20,
    at: 300,
    accuracy: 20,
  },
  {
    name: 'answers the best one heard at the time limit',
    sources: [source({ 100: 35, 200: 60 })],
    minAccuracy: 20,
    at: 12_000,
    accuracy: 35,
  },
  {
    name: 'does not wait once all sources have failed',
    sources: [source({}, 50), source({ 100: 60 }, 150)],
    minAccuracy: 20,
    at: 150,
    accuracy: 60,
  },
])('$name', async ({ sources, minAccuracy, at, accuracy }) => {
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
