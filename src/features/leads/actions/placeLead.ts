import { followAddress } from '@/features/maps';
import { readLead, updateLocalOutcallCustomer } from '@/records/leads';

/** Where the address of a saved lead lies follows by itself. */
export async function placeLead(id: string): Promise<void> {
  const read = async () => {
    const { lead, isReached } = await readLead(id, { waits: true });
    return isReached ? lead : null;
  };
  const lead = await read().catch(() => null);
  if (lead) await followAddress(lead, read, (position) => updateLocalOutcallCustomer(id, position));
}
