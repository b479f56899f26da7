import { type AppMode, getAppModeOr } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { offlineSignIn } from '@/core/session/signedIn';

import { AGREEMENTS } from './agreements';

/** The first real screen after a start. A value that cannot be read counts as missing: it must lead somewhere. */
export async function decideRoute(): Promise<string> {
  const mode = await getAppModeOr('network');
  return (await AGREEMENTS[mode].flag.read()) ? routeBySignIn(mode) : '/startup-agreement';
}

/** The edition's main frame for who is signed in, else its sign-in screen. */
export async function routeBySignIn(mode: AppMode): Promise<string> {
  if (mode === 'offline') return (await offlineSignIn.read()) ? '/(tabs)' : '/offline-login';
  return (await isNetLoggedIn().catch(() => false)) ? '/network' : '/network-login';
}
