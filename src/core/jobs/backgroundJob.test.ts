import { beforeEach, expect, it, vi } from 'vitest';

import { apiFetch } from '@/core/backend/apiClient';
import { tellNetworkEntered } from '@/core/session/netToken';
import { companyForTests, eventually } from '@/core/testing';
import { setReachability } from '@/platform/network/index.node';

import { startBackgroundJob } from './backgroundJob';

const company = await companyForTests();
const ask = () => apiFetch('/settings').catch(() => null);
const occasions: string[] = [];

function start() {
  const stop = startBackgroundJob({ onNetworkBack: true }, async (_, occasion) => occasions.push(occasion));
  // Waits until the job has read the initial network state.
  return new Promise<() => void>((resolve) => setTimeout(() => resolve(stop), 0));
}

beforeEach(() => void (occasions.length = 0));

it('runs when the network first appears after an offline start', async () => {
  setReachability(false);
  const stop = await start();
  setReachability(true);
  expect(occasions).toEqual(['network']);
  stop();
});

it('runs at the first answer after a failed request, even if the phone stayed connected', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    const stop = await start();
    await ask();
    expect(occasions).toEqual([]);
    company.faults.refuse('GET /settings', 1);
    await ask();
    await ask();
    await eventually(() => expect(occasions).toEqual(['network']));

    // A request that keeps failing while others are answered doesn't start the job each time.
    company.faults.refuse('GET /settings', 1);
    for (const _ of [1, 2, 3]) await ask();
    expect(occasions).toEqual(['network']);
    vi.setSystemTime(Date.now() + 10_000);
    await ask();
    expect(occasions).toEqual(['network', 'network']);
    stop();
  } finally {
    vi.useRealTimers();
  }
});

it('runs after a sign-in, even if an earlier run is still in progress', async () => {
  let end = () => {};
  const stop = startBackgroundJob({ firstAfterMs: 0, onSignIn: true }, (_, occasion) => {
    occasions.push(occasion);
    return new Promise<void>((resolve) => (end = resolve));
  });
  tellNetworkEntered();
  expect(occasions).toEqual(['start']);
  end();
  await eventually(() => expect(occasions).toEqual(['start', 'signIn']));
  stop();
  end();
});
