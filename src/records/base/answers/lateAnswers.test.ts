import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';

import { noteAnswer } from '@/core/backend/reachability';
import { delay } from '@/core/lib/async';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { setReachability } from '@/platform/network/index.node';

import { answerOrLast, changeAnswers } from './lastAnswers';
import { forgetAnswers, onLateAnswer } from './lateAnswers';

/** How long each request takes. Its answer is the number of requests so far. */
let answerMs = 0;
let asked = 0;
const ask = () => {
  const answer = ++asked;
  return new Promise<number>((resolve) => setTimeout(() => resolve(answer), answerMs));
};
const read = async () => {
  const reading = answerOrLast('numbers', ask);
  await vi.advanceTimersByTimeAsync(1_000);
  return reading;
};

beforeEach(() => {
  vi.useFakeTimers();
  [answerMs, asked] = [0, 0];
  resetMemoryCaches();
});
afterEach(() => vi.useRealTimers());

it('returns the cached answer after a second and notifies when the new one arrives', async () => {
  const heard = vi.fn(() => answerOrLast('numbers', ask));
  const end = onLateAnswer(heard);
  expect(await read()).toEqual({ value: 1, isAnswered: true });
  answerMs = 4_000;
  expect(await read()).toMatchObject({ value: 1, isAnswered: false });
  expect(heard).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(3_000);
  expect(heard).toHaveBeenCalledTimes(1);
  expect(await heard.mock.results[0]!.value).toEqual({ value: 2, isAnswered: true });
  expect([asked, heard.mock.calls.length]).toEqual([2, 1]);
  end();
});

describe('with two slow lists', () => {
  const asked: string[] = [];
  const lasts = { customers: 20_000, visits: 90_000 };
  const slowly = (name: keyof typeof lasts) =>
    answerOrLast(
      name,
      async () => {
        asked.push(name);
        noteAnswer(false);
        if (lasts[name] === 0) throw new Error('no line');
        await delay(lasts[name]);
        return name;
      },
      { otherwise: () => 'none' },
    );
  const shown: string[] = [];
  const readBoth = async () => {
    const found = await Promise.all([slowly('customers'), slowly('visits')]);
    shown.push(found.map(({ value }) => value).join(' '));
  };
  let close = () => {};
  const open = async () => {
    close();
    close = onLateAnswer(readBoth);
    void readBoth();
    await vi.advanceTimersByTimeAsync(200_000);
  };

  beforeEach(() => {
    asked.length = shown.length = 0;
    Object.assign(lasts, { customers: 20_000, visits: 90_000 });
  });
  afterEach(() => close());

  it('requests each list once, and again when the screen is reopened', async () => {
    await open();
    expect(shown).toEqual(['none none', 'customers none', 'customers visits']);
    expect(asked).toEqual(['customers', 'visits']);
    await open();
    expect(asked).toHaveLength(4);
  });

  it('retries only the failed list when the backend answers again', async () => {
    lasts.visits = 0;
    await open();
    expect(shown.at(-1)).toBe('customers none');
    asked.length = 0;
    lasts.visits = 10;
    noteAnswer(true);
    await vi.advanceTimersByTimeAsync(1_000);
    expect([asked, shown.at(-1)]).toEqual([['visits'], 'customers visits']);
  });

  it('requests both lists again after the phone was offline', async () => {
    await open();
    setReachability(false);
    setReachability(true);
    await vi.advanceTimersByTimeAsync(1_000);
    expect(asked).toHaveLength(4);
  });
});

it('updates the cached answer after a write and asks the backend again', async () => {
  await read();
  answerMs = 4_000;
  await read();
  changeAnswers<number>('numbers', (last) => last * 10);
  answerMs = 60_000;
  expect(await read()).toMatchObject({ value: 10, isAnswered: false });
  // The answer from before the write is discarded.
  await vi.advanceTimersByTimeAsync(2_500);
  forgetAnswers();
  expect(await read()).toMatchObject({ value: 10, isAnswered: false });
  expect(asked).toBe(4);
});

it('drops cached and late answers when the session ends', async () => {
  await read();
  answerMs = 4_000;
  await read();
  resetMemoryCaches();
  await vi.advanceTimersByTimeAsync(4_000);
  const reading = answerOrLast('numbers', ask);
  await vi.advanceTimersByTimeAsync(4_000);
  expect(await reading).toEqual({ value: 3, isAnswered: true });
});
