import type { LeadFollowup } from '@/records/base/leadTypes';
import { resolveOperatorName } from '@/records/base/operatorNames';
import { readViewer } from '@/records/people/viewer';

/** Whoever is signed in, as a follow-up names its author. An account keeps its number under every name. */
export async function readAuthor(): Promise<Pick<LeadFollowup, 'created_by' | 'created_by_id'>> {
  const [created_by, { isNetwork, id }] = await Promise.all([resolveOperatorName(), readViewer()]);
  return isNetwork && id ? { created_by, created_by_id: id } : { created_by };
}
