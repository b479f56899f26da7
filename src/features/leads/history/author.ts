import type { LeadFollowup } from '@/records/base/leadTypes';
import { resolveOperatorName } from '@/records/base/operatorNames';
import { readViewer } from '@/records/people/viewer';

/** Returns the signed-in user as a follow-up's author, with the account's ID, since the name can change. */
export async function readAuthor(): Promise<Pick<LeadFollowup, 'created_by' | 'created_by_id'>> {
  const [created_by, { isNetwork, id }] = await Promise.all([resolveOperatorName(), readViewer()]);
  return isNetwork && id ? { created_by, created_by_id: id } : { created_by };
}
