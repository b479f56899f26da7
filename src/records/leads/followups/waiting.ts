import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { trimmedText } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { isNeverSent, mayComeFrom, type Part, presentId, type Save } from '@/records/queue';
import { toServerFollowupType } from '@/records/vocabulary/followupTypes';

import { pendingLeads } from '../pendingQueue';

/** Follow-ups that the backend hasn't accepted yet. Each part contains the whole follow-up. */
export const FOLLOWUP_PART = 'leadFollowup';
/** A change or deletion of a follow-up that is on the backend or ahead of it in the queue. */
export const FOLLOWUP_CHANGE_PART = 'leadFollowupChange';

const isFollowup = ({ kind }: Part) => kind === FOLLOWUP_PART || kind === FOLLOWUP_CHANGE_PART;
export const followupIn = ({ data }: Part): LeadFollowup => data as unknown as LeadFollowup;

/** Returns the backend's id of a follow-up, or an empty string when it has none yet. */
export function serverIdOf(followup: LeadFollowup | undefined): string {
  const id = trimmedText(followup?.id);
  return trimmedText(followup?.server_id) || (presentId(id) === id ? '' : presentId(id));
}

/** Returns the save in which a new follow-up is waiting or was refused. */
export const saveOfFollowup = async (id: string): Promise<Save | undefined> =>
  (
    await pendingLeads.listStrict(({ parts }) =>
      parts.some(({ kind, key, isUndone }) => kind === FOLLOWUP_PART && key === id && !isUndone),
    )
  )[0];

/**
 * Adds what is waiting for the backend to the phone's list, since the user sees it as saved. New follow-ups
 * that were refused are included only `withRefused`; a refused change leaves the old version in the list.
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

/** A follow-up in the backend's format. */
export type NetLeadFollowup = Readonly<Record<string, unknown>>;

export const bodyOf = ({ type, content, call_status }: LeadFollowup) => ({
  type: toServerFollowupType(type),
  title: call_status || type || '跟进记录',
  content: content ?? '',
  visitResult: call_status ?? '',
});

const COMPARED = ['type', 'content', 'visitResult'] as const;

/** Returns whether this follow-up of the backend may be the result of a save whose answer was lost. */
export function isCopy(net: NetLeadFollowup, part: Part, time: string, account: string): boolean {
  const body = bodyOf(followupIn({ ...part, data: part.sent ?? part.data }));
  return (
    mayComeFrom({ id: net.id, by: net.createdBy, at: net.createdAt }, time, account) &&
    COMPARED.every((field) => (net[field] || '') === body[field])
  );
}

/** Returns the backend's follow-ups of a lead without those that the phone shows as waiting or deleted. */
export async function withoutWaiting(
  leadId: string,
  list: readonly NetLeadFollowup[],
): Promise<readonly NetLeadFollowup[]> {
  const account = await currentAccount();
  const saves = await pendingLeads.list(({ id }) => presentId(id) === presentId(leadId));
  const created = saves.flatMap(({ parts, time }) =>
    parts.filter((part) => part.kind === FOLLOWUP_PART && !isNeverSent(part)).map((part) => ({ part, time })),
  );
  return list.filter(
    (net) =>
      !created.some(({ part, time }) => presentId(part.key) === net.id || isCopy(net, part, time, account)),
  );
}
