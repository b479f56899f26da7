import { makeId } from '@/core/lib/ids';
import { currentAccount } from '@/core/session/account';
import { lookUp } from '@/records/base/fields';
import { LEAD_FIELD_TITLES, LEAD_FIELDS_TOGETHER } from '@/records/base/leadFields';
import type { Lead } from '@/records/base/leadTypes';
import {
  type Body,
  type FlushResult,
  mayComeFrom,
  type Part,
  partOfOlder,
  presentId,
  registerPart,
  saveStore,
  type SendContext,
  sendWaiting,
} from '@/records/queue';
import { refuseSealedText } from '@/records/base/sealedText';

import { normNetLead } from './leadMapping';
import { cachedLead, leadRecordCache } from './store/leadRecordCache';
import { markOutcallDirty } from './store/changeMark';
import { deleteNetLead, getNetLead, postNetLead, readNetLeads, updateNetLead } from './store/onBackend';
import { type LeadFields, withTwins } from './store/rows';

/** Saves of leads that the backend hasn't accepted yet, and private leads, which stay on the phone. */
export const LEAD_PART = 'lead';
export const LEAD_CHANGE_PART = 'leadChange';

export const pendingLeads = saveStore({
  key: 'pending_lead_ops',
  tag: 'pendingLeadSync',
  partsOfOlder: (older) => [partOfOlder(older, LEAD_PART, LEAD_CHANGE_PART)],
  // A lead that the user has made private stays on the phone.
  staysHere: ({ parts }) => parts.some(({ kind, data }) => kind === LEAD_PART && data.visibility === 'self'),
});

/** Returns whether this lead of the backend may be the result of a save whose answer was lost. */
export const isCopy = (lead: Lead, sent: LeadFields, time: string, account: string): boolean =>
  lead.name === (sent.name ?? sent.customer_name ?? '') &&
  // An earlier attempt may have sent only the name.
  ['', sent.phone ?? ''].includes(lead.phone) &&
  mayComeFrom({ id: lead.id, by: lead.owner_user_id, at: lead.created_at }, time, account);

/** Fields that the backend sets itself. */
const OF_BACKEND = [
  'created_by',
  'created_at',
  'updated_at',
  'owner_user_id',
  'owner_name',
  'team_id',
  'group_id',
];

/**
 * The backend recognises a lead by the phone's id and updates it when it is sent again. A retry therefore sends
 * only the name at first, so as not to overwrite what colleagues have entered since, and the other fields only
 * when the backend has none of them.
 */
async function retryCreate({ part, check }: SendContext): Promise<string | undefined> {
  const { id, name, customer_name, ...rest } = part.data as LeadFields;
  const answer = await postNetLead({ id, name, customer_name });
  if (!answer) return undefined;
  const [there, empty] = [{ ...answer, ...normNetLead(answer) }, normNetLead({}) as LeadFields];
  const names = Object.keys(rest).filter((field) => !OF_BACKEND.includes(field));
  const hasArrived = names.some((field) => there[field] !== empty[field]);
  // A lead restored from a backup existed before the first attempt. Its values don't tell whether this save has
  // arrived.
  const isOlder = there.id === id || part.sent !== undefined;
  if (names.length > 0 && (isOlder || !hasArrived)) {
    await check();
    await updateNetLead(there.id, rest);
  }
  return there.id;
}

const RESTORED = 'pending_outcall_';

/** Returns the new id of a lead that is created again from a backup. */
export const restoredLeadId = (id: string): string => id.replace(/^(outcall_)?/, RESTORED);

/** Returns whether another phone may have restored the lead from the same backup. */
const mayBeRestored = ({ key, data }: Part): boolean =>
  key.startsWith(RESTORED) && Boolean(leadRecordCache.all()?.some(({ name }) => name === data.name));

/**
 * Returns the backend's id of a lead whose answer was lost. Another lead may look the same, so the backend is
 * asked for the id.
 */
async function findCreated({ part, time, check }: SendContext): Promise<string | undefined> {
  const { id, name, customer_name, phone } = part.data as LeadFields;
  const account = await currentAccount();
  const leads = await readNetLeads();
  if (!leads.some((lead) => isCopy(lead, { name, customer_name, phone }, time, account))) return undefined;
  await check();
  return (await postNetLead({ id, name, customer_name }))?.id as string | undefined;
}

registerPart(LEAD_PART, {
  isRecord: true,
  async send(context) {
    const { part, mayBeDone } = context;
    const created =
      mayBeDone || mayBeRestored(part) ? await retryCreate(context) : (await postNetLead(part.data))?.id;
    // The lead list still shows the lead as waiting, and has to reload.
    markOutcallDirty();
    return created as string | undefined;
  },
  async undo(context) {
    const { part, check } = context;
    const present = presentId(part.key);
    const id = present === part.key ? await findCreated(context) : present;
    await check();
    if (id) await deleteNetLead(id);
    markOutcallDirty();
  },
});

/** Maps a field to another one that always has the same value. */
const TWIN_OF: Readonly<Record<string, string>> = { customer_name: 'name', market_status: 'entry_status' };

const fieldOf = (name: string): string | null =>
  name === 'id' || OF_BACKEND.includes(name) ? null : (lookUp(TWIN_OF, name) ?? name);

/**
 * Fields that the app sets itself: the last call of any user, and the customer that the lead was converted to.
 */
const NOT_ENTERED = ['last_note', 'last_contact_time', 'converted_to', 'converted_at'];

function backendValues(fields: Body): Body {
  const lead = { ...fields, ...normNetLead(fields) } as Body;
  const names = Object.keys(fields).flatMap((name) => fieldOf(name) ?? []);
  return Object.fromEntries(
    names.filter((name) => !NOT_ENTERED.includes(name)).map((name) => [name, lead[name] ?? null]),
  );
}

registerPart(LEAD_CHANGE_PART, {
  target: () => 'lead',
  fieldOf,
  comparison: {
    backendValues,
    known: (id) => {
      const lead = cachedLead(id);
      return lead?.restricted ? null : lead;
    },
    read: getNetLead,
    titleOf: (name) => lookUp(LEAD_FIELD_TITLES, name),
    together: LEAD_FIELDS_TOGETHER,
    lists: ['follow_up_tag'],
  },
  async send({ id, part }) {
    // Changes queued by an older version, or partly replaced by a later one, may contain an address without its
    // position.
    await updateNetLead(id, withTwins(part.data), part.before);
    markOutcallDirty();
  },
});

export function changePart(changes: LeadFields): Part {
  refuseSealedText(changes);
  return { kind: LEAD_CHANGE_PART, key: makeId('change', 9), data: withTwins(changes) };
}

export const flushPendingLeadOps = (): Promise<FlushResult> => sendWaiting([pendingLeads]);
export const getPendingLeadCount = async (): Promise<number> => (await pendingLeads.listWaiting()).length;
