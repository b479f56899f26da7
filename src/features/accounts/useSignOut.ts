import { clearSessionForLogout, loginRouteForMode } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { getAppModeOr } from '@/core/session/connectionMode';
import { countWaiting } from '@/records/upkeep/waiting';
import { showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { useAuth } from './AuthProvider';

/** So long the farewell stands before the sign-in comes up. */
const FAREWELL_MS = 500;

/** Answers the sign-in to go to; that is also where a sign-out ends that could not clear everything. */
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
  /** Also while nothing waits to be sent. */
  alwaysAsks?: boolean;
}

/** Signs out of either edition, after a question where it is due; the sign-in takes the place of all screens. */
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
