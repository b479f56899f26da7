import { getAppModeSafely } from '@/core/session/connectionMode';
import { currentUser } from '@/core/session/signedIn';
import { pendingCustomers } from '@/records/customers';
import { pendingLeads } from '@/records/leads';
import { countPhotosToUpload } from '@/records/photos';
import { signedInAccount } from '@/records/queue';

/**
 * How many saves and photos wait to be sent for whoever works here; also right after the backend has ended the session,
 * when only the display record still names them.
 */
export async function countWaiting(): Promise<number> {
  if ((await getAppModeSafely()) === 'offline') return 0;
  const user = await currentUser.read();
  const account = (await signedInAccount()) ?? String(user?.id ?? user?.phone ?? '');
  const counts = [pendingCustomers, pendingLeads].map(
    async ({ listWaiting }) => (await listWaiting(account)).length,
  );
  const [customers = 0, leads = 0, photos = 0] = await Promise.all([...counts, countPhotosToUpload(account)]);
  return customers + leads + photos;
}
