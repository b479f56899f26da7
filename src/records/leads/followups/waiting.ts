import { presentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { isFresh, mayComeFrom, type Part, presentId, type Save } from '@/records/queue';
import { toServerFollowupType } from '@/records/vocabulary/followupTypes';

import { pendingLeads } from '../pendingQueue';

/** Follow-ups that the backend has not taken yet. Each part holds the whole follow-up as it was saved. */
export const FOLLOWUP_PART = 'leadFollowup';
/** Of one that the backend has, or has before it in the queue; also its deletion. */
export const FOLLOWUP_CHANGE_PART = 'leadFollowupChange';

const isFollowup = ({ kind }: Part) => kind === FOLLOWUP_PART || kind === FOLLOWUP_CHANGE_PART;
export const followupIn = ({ data }: Part): LeadFollowup => data as unknown as LeadFollowup;

/** The backend's id of it; the empty text as long as there is none. */
export function serverIdOf(followup: LeadFollowup | undefined): string {
  const id = trimmedText(followup?.id);
  return trimmedText(followup?.server_id) || (presentId(id) === id ? '' : presentId(id));
}

/** The save that a new follow-up waits in, or was refused with. */
export const saveOfFollowup = async (id: string): Promise<Save | undefined> =>
  (
    await pendingLeads.listStrict(({ parts }) =>
      parts.some(({ kind, key, isUndone }) => kind === FOLLOWUP_PART && key === id && !isUndone),
    )
  )[0];

/**
 * The phone's list with what waits: to the user it is saved. A new one that was refused is there for those who ask for it;
 * a refused change leaves what it was to change.
 */
export async function withWaiting(
  list: LeadFollowup[],
  { withRefused = false } = {},
): Promise<LeadFollowup[]> {
  if ((await getAppMode()) === 'offline') return list;
  const waiting = new Map<string, LeadFollowup>();
  for (const { id, parts, refused } of await pendingLeads.list()) {
    for (const part of parts.filter((other) => isFollowup(other) && !other.isUndone)) {
      if (refused !== undefined && (!withRefused || part.kind !== FOLLOWUP_PART)) continue;
      const followup = followupIn(part);
      const state = refused === undefined ? { _pendingSync: true } : { _refused: refused };
      const server_id = serverIdOf(followup) || undefined;
      waiting.set(followup.id, { ...followup, customer_id: presentId(id), server_id, ...state });
    }
  }
  if (waiting.size === 0) return list;
  const known = new Set(list.map(({ id }) => id));
  return [
    ...list.map((followup) => waiting.get(followup.id) ?? followup),
    ...[...waiting.values()].filter(({ id }) => !known.has(id)),
  ];
}

/** The backend's form of a follow-up. */
export type NetLeadFollowup = Readonly<Record<string, unknown>>;

export const bodyOf = ({ type, content, call_status }: LeadFollowup) => ({
  type: toServerFollowupType(type),
  title: call_status || type || '跟进记录',
  content: content ?? '',
  visitResult: call_status ?? '',
});

const COMPARED = ['type', 'content', 'visitResult'] as const;

/** Whether the backend's follow-up is what a save has made whose answer was lost. */
export function isCopy(net: NetLeadFollowup, part: Part, time: string, account: string): boolean {
  const body = bodyOf(followupIn({ ...part, data: part.sent ?? part.data }));
  return (
    mayComeFrom({ id: net.id, by: net.createdBy, at: net.createdAt }, time, account) &&
    COMPARED.every((field) => (net[field] || '') === body[field])
  );
}

/** The backend's follow-ups of a lead, without those that the phone shows as waiting or deleted. */
export async function withoutWaiting(
  leadId: string,
  list: readonly NetLeadFollowup[],
): Promise<readonly NetLeadFollowup[]> {
  const account = await presentAccount();
  const saves = await pendingLeads.list(({ id }) => presentId(id) === presentId(leadId));
  const made = saves.flatMap(({ parts, time }) =>
    parts.filter((part) => part.kind === FOLLOWUP_PART && !isFresh(part)).map((part) => ({ part, time })),
  );
  return list.filter(
    (net) =>
      !made.some(({ part, time }) => presentId(part.key) === net.id || isCopy(net, part, time, account)),
  );
}
