import { NoAnswerError } from '@/core/backend/apiClient';
import type { Coordinates } from '@/core/location/gcj02';
import { updatePositionFromAddress } from '@/features/maps';
import { placeLocalOutcallCustomer, readLead } from '@/records/leads';
import { onNextSent, sentRuns } from '@/records/queue';

/** Updates a saved lead's position from its address, once the backend has that address. Never fails. */
export async function placeLead(id: string): Promise<void> {
  const read = async () => {
    const { lead, isReached } = await readLead(id, { waits: true });
    if (!isReached && !lead?._pendingSync) throw new NoAnswerError();
    return lead;
  };
  const run = sentRuns();
  const lead = await read().catch(() => null);
  if (!lead) return;
  const write = (position: Coordinates) => placeLocalOutcallCustomer(id, position);
  const isDone = !lead._pendingSync && (await updatePositionFromAddress(lead, read, write));
  if (!isDone) onNextSent(() => placeLead(id), run);
}
