import { withTimeout } from '@/core/lib/async';
import { checkAppUpdate } from '@/core/update/appUpdate';
import { presentUpdateDialog } from '@/core/update/updatePrompt';

/** A dead line must not keep anybody from signing in; the running app asks again anyway. */
const PATIENCE_MS = 5_000;

/**
 * To be asked before an action that needs a backend which still works with this version. True: the update was
 * demanded, and the action must not go on.
 */
export async function isStoppedByUpdate(): Promise<boolean> {
  const update = await withTimeout(checkAppUpdate(), PATIENCE_MS, 'no answer').catch(() => null);
  if (!update?.ok || !update.updateAvailable || !update.force) return false;
  await presentUpdateDialog(update);
  return true;
}
