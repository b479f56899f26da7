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
  // Its own first look at the network is over.
  return new Promise<() => void>((resolve) => setTimeout(() => resolve(stop), 0));
}

beforeEach(() => void (occasions.length = 0));

it('runs when the first signal comes after a start without one', async () => {
  setReachability(false);
  const stop = await start();
  setReachability(true);
  expect(occasions).toEqual(['network']);
  stop();
});

it('runs at the first answer after a silence, though the phone was connected all along', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    const stop = await start();
    await ask();
    expect(occasions).toEqual([]);
    company.faults.refuse('GET /settings', 1);
    await ask();
    await ask();
    await eventually(() => expect(occasions).toEqual(['network']));

    // A request that dies again and again, beside others that are answered, doesn't start it each time.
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

it('runs after a sign-in, also when a run for whoever was there before is under way', async () => {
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
