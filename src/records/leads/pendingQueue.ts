import { makeId } from '@/core/lib/ids';
import { presentAccount } from '@/core/session/account';
import { lookUp } from '@/records/base/fields';
import { LEAD_FIELD_TITLES, LEAD_FIELDS_TOGETHER } from '@/records/base/leadFields';
import type { Lead } from '@/records/base/leadTypes';
import { decryptWaiting, encryptWaiting, preparePiiKey } from '@/records/base/piiCrypto';
import {
  type Body,
  type FlushResult,
  mayComeFrom,
  type Occasion,
  type Part,
  partOfOlder,
  presentId,
  registerPart,
  saveStore,
  sendWaiting,
} from '@/records/queue';
import { refuseSealedText } from '@/records/base/sealedText';

import { normNetLead } from './leadMapping';
import { answeredLead, answeredLeads } from './store/answered';
import { markOutcallDirty } from './store/changeMark';
import { deleteNetLead, getNetLead, postNetLead, readNetLeads, updateNetLead } from './store/onBackend';
import { type LeadFields, withTwins } from './store/rows';

/** The saves of leads that the backend has not taken yet, and the leads that are to stay on the phone. */
export const LEAD_PART = 'lead';
export const LEAD_CHANGE_PART = 'leadChange';

export const pendingLeads = saveStore({
  key: 'pending_lead_ops',
  tag: 'pendingLeadSync',
  partsOfOlder: (older) => [partOfOlder(older, LEAD_PART, LEAD_CHANGE_PART)],
  prepare: preparePiiKey,
  seal: encryptWaiting,
  open: decryptWaiting,
  // Their user has chosen that nobody else sees them.
  staysHere: ({ parts }) => parts.some(({ kind, data }) => kind === LEAD_PART && data.visibility === 'self'),
});

/** Whether this lead of the backend may be what a save has made whose answer was lost. */
export const isCopy = (lead: Lead, sent: LeadFields, time: string, account: string): boolean =>
  lead.name === (sent.name ?? sent.customer_name ?? '') &&
  // An attempt may have ended with the name alone.
  ['', sent.phone ?? ''].includes(lead.phone) &&
  mayComeFrom({ id: lead.id, by: lead.owner_user_id, at: lead.created_at }, time, account);

/** Fields that the backend gives to every lead by itself. */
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
 * The backend knows a lead by the phone's id, and changes it when it is sent again: so a repeat names it alone, lest it
 * sets back what others have entered since. The rest follows only when the answer has nothing of it.
 */
async function makeAgain({ part, check }: Occasion): Promise<string | undefined> {
  const { id, name, customer_name, ...rest } = part.data as LeadFields;
  const answer = await postNetLead({ id, name, customer_name });
  if (!answer) return undefined;
  const [there, empty] = [{ ...answer, ...normNetLead(answer) }, normNetLead({}) as LeadFields];
  const names = Object.keys(rest).filter((field) => !OF_BACKEND.includes(field));
  const hasArrived = names.some((field) => there[field] !== empty[field]);
  // A lead from a backup was there before the first attempt: it has values already, which say nothing of this save.
  const isOlder = there.id === id || part.sent !== undefined;
  if (names.length > 0 && (isOlder || !hasArrived)) {
    await check();
    await updateNetLead(there.id, rest);
  }
  return there.id;
}

const RESTORED = 'pending_outcall_';

/** Of a lead that is made anew out of a backup. */
export const restoredLeadId = (id: string): string => id.replace(/^(outcall_)?/, RESTORED);

/** Another phone may have restored the same backup. */
const mayBeRestored = ({ key, data }: Part): boolean =>
  key.startsWith(RESTORED) && Boolean(answeredLeads.all()?.some(({ name }) => name === data.name));

/** Another lead may look like it, so the backend is asked which one it is. */
async function findMade({ part, time, check }: Occasion): Promise<string | undefined> {
  const { id, name, customer_name, phone } = part.data as LeadFields;
  const account = await presentAccount();
  const leads = await readNetLeads();
  if (!leads.some((lead) => isCopy(lead, { name, customer_name, phone }, time, account))) return undefined;
  await check();
  return (await postNetLead({ id, name, customer_name }))?.id as string | undefined;
}

registerPart(LEAD_PART, {
  isRecord: true,
  async send(occasion) {
    const { part, mayBeDone } = occasion;
    const made =
      mayBeDone || mayBeRestored(part) ? await makeAgain(occasion) : (await postNetLead(part.data))?.id;
    // The list still shows it as waiting.
    markOutcallDirty();
    return made as string | undefined;
  },
  async undo(occasion) {
    const { part, check } = occasion;
    const made = presentId(part.key);
    const id = made === part.key ? await findMade(occasion) : made;
    await check();
    if (id) await deleteNetLead(id);
    markOutcallDirty();
  },
});

/** The other name of two that always hold the same. */
const TWIN_OF: Readonly<Record<string, string>> = { customer_name: 'name', market_status: 'entry_status' };

const fieldOf = (name: string): string | null =>
  name === 'id' || OF_BACKEND.includes(name) ? null : (lookUp(TWIN_OF, name) ?? name);

/** The app writes them by itself: the last call, whoever made it, and the customer that a lead has become. */
const NOT_ENTERED = ['last_note', 'last_contact_time', 'converted_to', 'converted_at'];

function told(fields: Body): Body {
  const lead = { ...fields, ...normNetLead(fields) } as Body;
  const names = Object.keys(fields).flatMap((name) => fieldOf(name) ?? []);
  return Object.fromEntries(
    names.filter((name) => !NOT_ENTERED.includes(name)).map((name) => [name, lead[name] ?? null]),
  );
}

registerPart(LEAD_CHANGE_PART, {
  target: () => 'lead',
  fieldOf,
  compared: {
    told,
    known: (id) => {
      const lead = answeredLead(id);
      return lead?.restricted ? null : lead;
    },
    read: getNetLead,
    titleOf: (name) => lookUp(LEAD_FIELD_TITLES, name),
    together: LEAD_FIELDS_TOGETHER,
    lists: ['follow_up_tag'],
  },
  async send({ id, part }) {
    // An older version, or a later change that took its place, may have left an address alone.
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
