import { followAddress } from '@/features/maps';
import { placeLocalOutcallCustomer, readLead } from '@/records/leads';
import { onNextSent, sentRuns } from '@/records/queue';

/** Where the address of a saved lead lies follows by itself, once the backend has that address. Never fails. */
export async function placeLead(id: string): Promise<void> {
  const read = async () => {
    const { lead, isReached } = await readLead(id, { waits: true });
    return isReached || lead?._pendingSync ? lead : null;
  };
  const run = sentRuns();
  const lead = await read().catch(() => null);
  if (lead?._pendingSync) onNextSent(() => placeLead(id), run);
  else if (lead) await followAddress(lead, read, (position) => placeLocalOutcallCustomer(id, position));
}
