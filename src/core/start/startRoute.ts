import { type AppMode, getAppModeOr } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { offlineSignIn } from '@/core/session/signedIn';

import { AGREEMENTS } from './agreements';

/** Returns the first screen after a start. Unreadable values count as missing, so that there always is one. */
export async function decideRoute(): Promise<string> {
  const mode = await getAppModeOr('network');
  return (await AGREEMENTS[mode].flag.read()) ? routeBySignIn(mode) : '/startup-agreement';
}

/** Returns the edition's main tabs for a signed-in user, else its sign-in screen. */
export async function routeBySignIn(mode: AppMode): Promise<string> {
  if (mode === 'offline') return (await offlineSignIn.read()) ? '/(tabs)' : '/offline-login';
  return (await isNetLoggedIn().catch(() => false)) ? '/network' : '/network-login';
}
