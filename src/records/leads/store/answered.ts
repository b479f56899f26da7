import { answeredRecords } from '@/records/base/answers/answeredRecords';
import type { Lead } from '@/records/base/leadTypes';

import { type LeadFields, withTwins } from './rows';

/** Leads as the backend has last answered them, for when it does not. */
export const answeredLeads = answeredRecords<Lead>();
/** The map also gets other people's leads, without their details. */
export const answeredOnMap = answeredRecords<Lead>();

const sights = [answeredLeads, answeredOnMap];

export function noteWritten(id: string, changes: LeadFields): void {
  const given = withTwins(changes);
  for (const sight of sights) sight.noteWritten(id, (lead) => ({ ...lead, ...given, id }));
}

export function noteGone(ids: readonly string[]): void {
  for (const sight of sights) sight.noteGone(ids);
}

/** Null for one that is gone, or that the backend has not spoken of. */
export const answeredLead = (id: string): Lead | null =>
  answeredLeads.find(id) ?? answeredOnMap.find(id) ?? null;
