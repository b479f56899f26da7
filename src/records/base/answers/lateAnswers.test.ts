import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { resetMemoryCaches } from '@/core/storage/memoryCaches';

import { answerOrLast, changeAnswers } from './lastAnswers';
import { forgetAnswers, onLateAnswer } from './lateAnswers';

/** Each question takes so long, and answers how many were asked. */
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

it('shows the last answer after a second, and the new one to whoever reads again when it comes', async () => {
  const heard = vi.fn();
  const end = onLateAnswer(heard);
  expect(await read()).toEqual({ value: 1, isAnswered: true });
  answerMs = 4_000;
  expect(await read()).toEqual({ value: 1, isAnswered: false });
  expect(heard).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(3_000);
  expect(heard).toHaveBeenCalledTimes(1);
  expect(await read()).toEqual({ value: 2, isAnswered: true });
  expect([asked, heard.mock.calls.length]).toEqual([2, 1]);
  end();
});

it('asks anew after a write, whose change also what is held tells', async () => {
  await read();
  answerMs = 4_000;
  await read();
  changeAnswers<number>('numbers', (last) => last * 10);
  answerMs = 60_000;
  expect(await read()).toEqual({ value: 10, isAnswered: false });
  // The answer from before the write comes to nobody.
  await vi.advanceTimersByTimeAsync(2_500);
  forgetAnswers();
  expect(await read()).toEqual({ value: 10, isAnswered: false });
  expect(asked).toBe(4);
});

it('gives nothing of one session to the next', async () => {
  await read();
  answerMs = 4_000;
  await read();
  resetMemoryCaches();
  await vi.advanceTimersByTimeAsync(4_000);
  const reading = answerOrLast('numbers', ask);
  await vi.advanceTimersByTimeAsync(4_000);
  expect(await reading).toEqual({ value: 3, isAnswered: true });
});
