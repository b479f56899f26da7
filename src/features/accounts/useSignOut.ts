import { clearSessionForLogout, loginRouteForMode } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { getAppModeSafely } from '@/core/session/connectionMode';
import { showToast } from '@/ui/feedback/toast';

import { useAuth } from './AuthProvider';

/** So long the farewell stands before the sign-in comes up. */
const FAREWELL_MS = 500;

/** Answers the sign-in to go to; that is also where a sign-out ends that could not clear everything. */
async function signOut(logout: () => Promise<void>, farewell?: string): Promise<string> {
  const edition = await getAppModeSafely();
  try {
    await clearSessionForLogout(edition);
    await logout();
    if (farewell) {
      showToast({ kind: 'success', title: farewell });
      await delay(FAREWELL_MS);
    }
  } catch (error) {
    console.error('Logout error:', error);
  }
  return loginRouteForMode(edition);
}

/** Signs out of either edition; its sign-in takes the place of all screens. */
export function useSignOut(farewell?: string): () => Promise<void> {
  const router = useSafeRouter();
  const { logout } = useAuth();
  return async () => router.replace(await signOut(logout, farewell));
}
