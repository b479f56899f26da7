import { checkDataioPermission } from '@/core/exchange/dataioPermission';
import { getAppMode } from '@/core/session/connectionMode';

/**
 * Why this user may not bring leads in or take them out, also as figures; null when it is allowed, as always offline.
 * The reason is the backend's.
 */
export async function leadRefusal(direction: 'import' | 'export'): Promise<string | null> {
  if ((await getAppMode()) !== 'network') return null;
  const { allowed, msg } = await checkDataioPermission('leads', direction);
  return allowed ? null : msg;
}
