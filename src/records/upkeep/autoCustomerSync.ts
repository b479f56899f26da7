import { getServerUploadSwitches } from '@/core/backend/serverSettings';
import { messageOf } from '@/core/lib/errors';
import { getAppMode } from '@/core/session/connectionMode';
import { isNetLoggedIn } from '@/core/session/netToken';
import { onLateAnswer } from '@/records/base/answers/lateAnswers';
import { pendingCustomers } from '@/records/customers';
import { pendingLeads } from '@/records/leads';
import { onSent, sendWaiting } from '@/records/queue';
import { showToast } from '@/ui/feedback/toast';
// These modules send some of the parts in the queues.
import '@/records/files/photoParts';
import '@/records/photos';
import '@/records/reminders';

/** Shortest time between the starts of two runs that aren't forced. */
const GAP_MS = 60_000;
const TOAST_MS = 2500;

let running = false;
let lastStart = 0;

export interface SyncResult {
  /** Changes that the backend has accepted. */
  done: number;
  /** Changes that stay queued. */
  failed: number;
}

/**
 * Calls `read` when the data on a screen may be outdated: after a run has sent something, or when the backend
 * answers a request that the screen didn't wait for. Returns a function that ends this.
 */
export function onDataOutdated(read: () => unknown): () => void {
  const endings = [onSent(() => void read()), onLateAnswer(read)];
  return () => endings.forEach((end) => end());
}

let hasRefused = false;
/**
 * Tells whether a refusal has been reported since the last run started, also of a save that was sent meanwhile.
 * The user has to decide about that, so no message of success may cover it.
 */
export const hasToldOfRefusal = (): boolean => hasRefused;

/** A save that is refused after its form has closed stays on the phone until its user decides. */
onSent((refused) => {
  const [first] = refused;
  if (!first) return;
  hasRefused = true;
  const text =
    refused.length > 1 ? `${refused.length} 项，请到设置中查看` : `「${first.name}」：${first.reason}`;
  showToast({ kind: 'error', title: '未能上传', text });
});

/** Sends everything that is waiting for the network. Returns null if there was no run. Never fails. */
export async function runAutoCustomerSync(force = false): Promise<SyncResult | null> {
  const now = Date.now();
  if (running || (!force && now - lastStart < GAP_MS)) return null;
  running = true;
  hasRefused = false;
  lastStart = now;
  try {
    if (!(await isNetLoggedIn()) || (await getAppMode()) !== 'network') return null;
    // Photos stay on the phone while uploads are switched off, so this checks whether they are on again.
    await getServerUploadSwitches();
    const { done, failed } = await sendWaiting([pendingCustomers, pendingLeads]);
    if (done > 0 && !hasRefused) {
      const later = failed > 0 ? `，${failed} 条稍后重试` : '';
      showToast({
        kind: 'success',
        title: '离线数据已同步',
        text: `成功补传 ${done} 条${later}`,
        duration: TOAST_MS,
      });
    }
    return { done, failed };
  } catch (error) {
    console.warn('[autoCustomerSync] failed:', messageOf(error));
    return null;
  } finally {
    running = false;
  }
}
