import { useFirstRead } from '@/core/lib/useFirstRead';
import { getNetUser, type NetUser } from '@/core/session/netToken';

/** Returns the signed-in user as the phone knows them; null until read. */
export const useViewer = (): NetUser | null => useFirstRead(getNetUser, null);
