import { getAppModeOr } from '@/core/session/connectionMode';
import { pendingCustomers } from '@/records/customers';
import { pendingLeads } from '@/records/leads';
import { countPhotosToUpload } from '@/records/photos';

/**
 * Returns the number of the user's saves and photos that are waiting to be sent. Also works right after the
 * backend has ended the session.
 */
export async function countWaiting(): Promise<number> {
  if ((await getAppModeOr('network')) === 'offline') return 0;
  const [customers, leads, photos] = await Promise.all([
    pendingCustomers.listWaiting(),
    pendingLeads.listWaiting(),
    countPhotosToUpload(),
  ]);
  return customers.length + leads.length + photos;
}
