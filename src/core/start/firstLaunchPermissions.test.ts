import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { storedEntries } from '@/platform/keyValue/index.node';
import { askedPermissions, permissionStates } from '@/platform/permissions/index.node';
import type { PermissionKind } from '@/platform/permissions/types';

import { askFirstLaunchPermissions } from './firstLaunchPermissions';

const ALL: PermissionKind[] = ['notifications', 'location', 'camera', 'photos', 'calendar'];
const asked = () => askedPermissions.map(({ kind }) => kind);
const mark = () => storedEntries.get('first_launch_permissions_asked_v1');

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  for (const kind of ALL) permissionStates.set(kind, 'undetermined');
});
afterEach(() => vi.useRealTimers());

async function passing(work: Promise<void>): Promise<void> {
  let isDone = false;
  void work.then(() => (isDone = true));
  while (!isDone) {
    await vi.advanceTimersByTimeAsync(50);
    await new Promise((resolve) => setImmediate(resolve));
  }
}

it('asks for missing permissions in order, and never again afterwards', async () => {
  permissionStates.set('photos', 'granted');
  await passing(askFirstLaunchPermissions(['camera'], () => false));
  expect(asked()).toEqual(['notifications', 'location', 'calendar']);
  expect(mark()).toBe('1');
  await passing(askFirstLaunchPermissions([], () => false));
  expect(askedPermissions).toHaveLength(3);
});

it('stops after the current question when the user leaves, and starts over next time', async () => {
  await passing(askFirstLaunchPermissions([], () => askedPermissions.length === 2));
  expect([asked(), mark()]).toEqual([['notifications', 'location'], undefined]);
  await passing(askFirstLaunchPermissions([], () => false));
  expect(asked().slice(2)).toEqual(ALL);
});
