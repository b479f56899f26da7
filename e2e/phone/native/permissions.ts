import type { PermissionKind } from '@/platform/permissions/types';

import type { Engine } from '../engine/Engine';
import { leaveApp } from './system';

/** "undetermined" becomes "granted" when the app asks; "denied" is refused again; "blocked" is not even asked. */
type Answer = 'granted' | 'undetermined' | 'denied' | 'blocked';

export type Permissions = Record<Exclude<PermissionKind, 'storage'>, Answer>;

export const allGranted = (): Permissions => ({
  camera: 'granted',
  location: 'granted',
  notifications: 'granted',
  calendar: 'granted',
  photos: 'granted',
});

/** Simulates one permission as an Expo module offers it. */
export function permission(engine: Engine, permissions: Permissions, kind: keyof Permissions) {
  async function get() {
    const answer = permissions[kind];
    return {
      status: answer === 'blocked' ? 'denied' : answer,
      granted: answer === 'granted',
      canAskAgain: answer !== 'blocked',
      expires: 'never',
      android: { accuracy: answer === 'granted' ? 'fine' : 'none' },
    };
  }
  return {
    get,
    async request() {
      if (permissions[kind] === 'undetermined') permissions[kind] = await leaveApp(engine, 'granted');
      return get();
    },
    /** Throws unless the permission has been granted. */
    demand() {
      if (permissions[kind] !== 'granted') throw new Error(`Missing permission: ${kind}`);
    },
  };
}
