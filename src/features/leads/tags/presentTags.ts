import { listChange, withListChange } from '@/records/base/changes';
import type { Lead } from '@/records/base/leadTypes';
import { readLead } from '@/records/leads';

import { parseTags, serializeTags } from './tagText';

const itself = (tag: string) => tag;

/** The changes with what they do to the tags done to those that the lead has by now: a colleague may have changed others. */
export async function withPresentTags(lead: Lead, changes: Partial<Lead>): Promise<Partial<Lead>> {
  if (changes.follow_up_tag === undefined) return changes;
  const [shown, chosen] = [lead, changes].map(({ follow_up_tag }) => parseTags(follow_up_tag));
  const present = (await readLead(lead.id).catch(() => null))?.lead ?? lead;
  const tags = withListChange(parseTags(present.follow_up_tag), listChange(chosen!, shown!, itself), itself);
  return { ...changes, follow_up_tag: serializeTags(tags) };
}
