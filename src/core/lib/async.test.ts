import { expect, it } from 'vitest';

import { delay, inTurn, mapInPool, newestLoad, sharedRun, withTimeout } from './async';

it('shares one run among concurrent callers and starts anew afterwards', async () => {
  let runs = 0;
  const load = sharedRun(async () => {
    await delay(1);
    return ++runs;
  });
  expect(await Promise.all([load(), load(), load()])).toEqual([1, 1, 1]);
  const old = load();
  load.forget();
  expect([await load(), await old].sort()).toEqual([2, 3]);
});

it('runs tasks of the same name in order, even after a failure', async () => {
  const seen: number[] = [];
  const step = (number: number, wait: number) =>
    inTurn('list', async () => {
      await delay(wait);
      seen.push(number);
      if (number === 1) throw new Error('first');
    });
  await Promise.allSettled([step(1, 10), step(2, 0), step(3, 0)]);
  expect(seen).toEqual([1, 2, 3]);
});

it('rejects with the given message when a task times out', async () => {
  await expect(withTimeout(delay(50), 5, '超时')).rejects.toThrow('超时');
});

it('limits the number of concurrent tasks, and keeps the order of their results', async () => {
  let underWay = 0;
  let most = 0;
  const results = await mapInPool([5, 1, 3, 1], 2, async (wait) => {
    most = Math.max(most, ++underWay);
    await delay(wait);
    underWay--;
    return wait * 2;
  });
  expect(results).toEqual([10, 2, 6, 2]);
  expect(most).toBe(2);
});

it('lets only the load started last show its result', () => {
  const loads = newestLoad();
  const first = loads.start();
  const second = loads.start();
  expect([first(), second()]).toEqual([false, true]);
  loads.stop();
  expect(second()).toBe(false);
});
