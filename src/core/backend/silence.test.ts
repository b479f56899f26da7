import { afterEach, expect, it, vi } from 'vitest';

import { companyForTests } from '@/core/testing';

import { runWhileBackendAnswers } from './silence';

const company = await companyForTests();
afterEach(() => void vi.useRealTimers());

const QUESTION = 'GET /settings';

it.each([
  ['is silent', () => company.faults.hold(QUESTION), true],
  ['breaks off', () => company.faults.refuse(QUESTION), false],
  ['answers', () => undefined, false],
])('cancels long work only when the backend is silent: the connection %s', async (_, spoil, isSilent) => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const [begun, ended] = [vi.spyOn(globalThis, 'setTimeout'), vi.spyOn(globalThis, 'clearTimeout')];
  const release = spoil() as (() => void) | undefined;
  const isEnded = await runWhileBackendAnswers(async (silence) => {
    const isHeard = () => ended.mock.calls.some(([timer]) => timer === begun.mock.results[0]!.value);
    while (!isSilent && !isHeard()) await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(19_000);
    return silence.aborted;
  });
  expect(isEnded).toBe(isSilent);
  release?.();
});
