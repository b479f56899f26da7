import { checkDataioPermission } from '@/core/exchange/dataioPermission';
import { getAppMode } from '@/core/session/connectionMode';

/**
 * Returns the backend's reason why this user may not import or export leads or their statistics. Null if it is
 * allowed, and always offline.
 */
export async function leadTransferRefusal(direction: 'import' | 'export'): Promise<string | null> {
  if ((await getAppMode()) !== 'network') return null;
  const { allowed, msg } = await checkDataioPermission('leads', direction);
  return allowed ? null : msg;
}
