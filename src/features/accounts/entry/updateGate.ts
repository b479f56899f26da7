import { withTimeout } from '@/core/lib/async';
import { checkAppUpdate } from '@/core/update/appUpdate';
import { presentUpdateDialog } from '@/core/update/updatePrompt';

/** Users must be able to sign in even when the backend doesn't respond. The running app checks again anyway. */
const CHECK_TIMEOUT_MS = 5_000;

/**
 * Must be called before actions that need a backend compatible with this version. Returns true when an update
 * is required: the user has been told, and the action must not continue.
 */
export async function isStoppedByUpdate(): Promise<boolean> {
  const update = await withTimeout(checkAppUpdate(), CHECK_TIMEOUT_MS, 'no answer').catch(() => null);
  if (!update?.ok || !update.updateAvailable || !update.force) return false;
  await presentUpdateDialog(update);
  return true;
}
