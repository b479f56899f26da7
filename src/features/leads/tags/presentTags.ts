import type { Lead } from '@/records/base/leadTypes';
import { onPresentTags } from '@/records/base/leadTags';
import { findKnownLead } from '@/records/leads';

/** Changes of a lead as it was `shown`: its tags may have been read anew since. */
export async function withPresentTags(shown: Lead, changes: Partial<Lead>): Promise<Partial<Lead>> {
  if (changes.follow_up_tag === undefined) return changes;
  return onPresentTags((await findKnownLead(shown.id)) ?? shown, changes, shown);
}
