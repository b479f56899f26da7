import { delay } from '@/core/lib/async';
import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { isNetSessionActive } from '@/core/session/netToken';
import { keyValue } from '@/platform/keyValue';
import { showAlert } from '@/ui/dialogs';

import { getAuthToken, getOfflineStats, syncAllOfflineData, type SyncResult } from './offlineCache';

const CLOSED_KEY = 'offline_status_dismissed';
const CLOSED_COUNT_KEY = 'offline_status_dismissed_count';

const DONE = '同步成功';
const MOST_ERRORS_SHOWN = 3;
/** Pause before the next attempt, because a connection that has just come back may need a moment. */
const NEXT_TRY_MS = 1_000;

interface OfflineState {
  /** Whether the stored state has been read. */
  isReady: boolean;
  isSignedIn: boolean;
  /** Number of entries that are waiting to be sent. */
  pending: number;
  isSyncing: boolean;
  /** Result of the last synchronisation that the user has started. */
  message: string;
  /** Number of waiting entries when the user closed the banner; null if it wasn't closed. */
  closedAt: number | null;
}

/** Counts and sends what is waiting on the phone. `OfflineStatusBar` shows the state. */
export class OfflineStatus extends Watched<OfflineState> {
  constructor() {
    super({
      isReady: false,
      isSignedIn: false,
      pending: 0,
      isSyncing: false,
      message: '',
      closedAt: null,
    });
  }

  async load(): Promise<void> {
    const [isSignedIn, closedAt] = await Promise.all([hasToken(), readClosedAt()]);
    this.change({ isReady: true, isSignedIn, closedAt });
  }

  async count(): Promise<void> {
    const { pendingCheckins, pendingCustomers } = await getOfflineStats();
    this.change({ pending: pendingCheckins + pendingCustomers });
  }

  close(): void {
    const { pending } = this.current();
    this.change({ closedAt: pending });
    void keyValue
      .set(CLOSED_COUNT_KEY, String(pending))
      .then(() => keyValue.set(CLOSED_KEY, 'true'))
      .catch(() => undefined);
  }

  /** Sends everything when the user presses the button, and reports every outcome. */
  async sync(onComplete?: () => void): Promise<void> {
    const { isSyncing, isSignedIn, pending } = this.current();
    if (isSyncing) return showAlert('提示', '正在同步中，请稍候...');
    if (!isSignedIn) return showAlert('提示', '请先登录后再同步');
    if (pending === 0) return showAlert('提示', '没有待同步的数据');
    this.change({ isSyncing: true, message: '正在同步...' });
    try {
      const { title, message, details } = outcome(await syncAllOfflineData());
      await this.count();
      this.change({ message });
      showAlert(title, message + details);
      onComplete?.();
    } catch (error) {
      console.error('[OfflineStatusBar] Sync error:', error);
      const message = `同步失败：${reasonOf(error)}`;
      this.change({ message });
      showAlert('同步失败', message);
    } finally {
      this.change({ isSyncing: false });
    }
  }

  /** Sends everything when the network is back, without messages. */
  async syncSilently(onComplete?: () => void): Promise<void> {
    this.change({ isSyncing: true });
    let isAllSent = false;
    try {
      isAllSent = (await syncAllOfflineData()).success;
      await this.count();
      onComplete?.();
    } catch (error) {
      console.error('[OfflineStatusBar] Silent sync error:', error);
    }
    if (!isAllSent) await delay(NEXT_TRY_MS);
    this.change({ isSyncing: false });
  }
}

/**
 * Tells whether customers can be sent. That needs a session of the network edition, or the token of an older
 * version.
 */
const hasToken = async (): Promise<boolean> =>
  Boolean(await getAuthToken()) || (await isNetSessionActive().catch(() => false));

async function readClosedAt(): Promise<number | null> {
  try {
    if ((await keyValue.get(CLOSED_KEY)) !== 'true') return null;
    return parseInt((await keyValue.get(CLOSED_COUNT_KEY)) ?? '', 10) || 0;
  } catch {
    return null;
  }
}

function outcome({ success, errors, ...counts }: SyncResult) {
  const synced = counts.syncedCheckins + counts.syncedCustomers;
  const failed = counts.failedCheckins + counts.failedCustomers;
  if (success && failed === 0) {
    const message = synced > 0 ? `${DONE}！已同步 ${synced} 条数据` : '没有需要同步的数据';
    return { title: DONE, message, details: '' };
  }
  return {
    title: '同步结果',
    message: `同步完成：成功 ${synced} 条，失败 ${failed} 条`,
    details: ['\n\n错误详情：', ...errors.slice(0, MOST_ERRORS_SHOWN)].join('\n'),
  };
}

/** Returns what the banner says, or null if it isn't shown. */
export function bannerFrom(
  { isReady, pending, message, closedAt }: OfflineState,
  isOffline: boolean,
): { text: string; hint?: string; isDone: boolean } | null {
  if (!isReady || (!isOffline && pending === 0)) return null;
  if (closedAt !== null && pending <= closedAt) return null;
  const isDone = message.startsWith(DONE);
  return {
    isDone,
    text: isOffline ? '离线模式' : isDone ? message : `待同步 ${pending} 条数据`,
    hint: isOffline && pending > 0 ? '恢复网络后自动同步' : undefined,
  };
}
