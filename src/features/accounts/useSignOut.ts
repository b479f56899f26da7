import { clearSessionForLogout, loginRouteForMode } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { getAppModeOr } from '@/core/session/connectionMode';
import { countWaiting } from '@/records/upkeep/waiting';
import { showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { useAuth } from './AuthProvider';

/** How long the message is shown before the sign-in screen opens. */
const FAREWELL_MS = 500;

/** Signs out and returns the sign-in screen to open, even when something couldn't be cleared. */
async function signOut(logout: () => Promise<void>, farewell?: string): Promise<string> {
  const edition = await getAppModeOr('network');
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

interface Leaving {
  farewell?: string;
  /** Asks for confirmation even when nothing is waiting to be sent. */
  alwaysAsks?: boolean;
}

/**
 * Returns a function that signs out of either edition, with a confirmation when needed. The sign-in screen then
 * replaces all others.
 */
export function useSignOut({ farewell, alwaysAsks = false }: Leaving = {}): () => Promise<void> {
  const router = useSafeRouter();
  const { logout } = useAuth();
  const leave = async () => router.replace(await signOut(logout, farewell));
  return async () => {
    const waiting = await countWaiting().catch(() => 0);
    if (waiting === 0 && !alwaysAsks) return leave();
    const line = `还有 ${waiting} 项内容未上传，会保留在这部手机上，下次您在这里登录后继续上传。`;
    const question = '是否确认退出登录？';
    showConfirm('确认退出', waiting > 0 ? `${question}\n${line}` : question, () => void leave(), {
      confirmText: '确认退出',
      danger: true,
    });
  };
}
