import { makeId } from '@/core/lib/ids';
import { currentAccount } from '@/core/session/account';
import { getAppMode } from '@/core/session/connectionMode';
import { definedFields } from '@/records/base/fields';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { isRefusal } from '@/records/base/requests';
import {
  type Part,
  presentId,
  registerPart,
  type Save,
  sendAgain,
  type SendContext,
  type Sent,
  storeAndSend,
} from '@/records/queue';

import { saveCachedFollowup } from '../leadCache';
import { changePart, pendingLeads } from '../pendingQueue';
import { cachedLead } from '../store/leadRecordCache';
import { markingChange } from '../store/changeMark';
import { privateLeadTest } from '../store/privateLeads';
import type { LeadFields } from '../store/rows';
import { updateLocalOutcallCustomer } from '../store/writing';
import { addNetFollowup, deleteNetFollowup, listNetFollowups, updateNetFollowup } from './onBackend';
import {
  bodyOf,
  FOLLOWUP_CHANGE_PART,
  FOLLOWUP_PART,
  followupIn,
  isCopy,
  saveOfFollowup,
  serverIdOf,
} from './waiting';

/**
 * Follow-ups of leads are stored on the phone in both editions. In the network edition the backend gets a copy.
 */

/**
 * Adds a follow-up that the backend has received to the phone's own list. Call `check` first, since that list
 * belongs to whoever is signed in. Errors are ignored: only this phone uses the list.
 */
const keepOnPhone = (leadId: string, followup: LeadFollowup, server_id?: string): Promise<void> =>
  saveCachedFollowup({ ...followup, customer_id: leadId, server_id }, { keepsTime: true }).catch(
    () => undefined,
  );

/**
 * Deletes a follow-up. If the backend refuses, it stays there, but marking it as deleted on the phone still
 * hides it.
 */
async function remove(
  { id: leadId, check }: SendContext,
  followup: LeadFollowup,
  there: string | undefined,
): Promise<void> {
  try {
    if (there) await deleteNetFollowup(leadId, there);
  } catch (error) {
    if (!isRefusal(error)) throw error;
    console.warn('[outcall-followup-list]', error);
  }
  await check();
  await keepOnPhone(leadId, { ...followup, _deleted: true }, there);
}

async function findCopy({ id, part, time }: SendContext): Promise<string | undefined> {
  const account = await currentAccount();
  const copy = (await listNetFollowups(id)).find((net) => isCopy(net, part, time, account));
  return copy && String(copy.id);
}

registerPart(FOLLOWUP_PART, {
  async send(context) {
    const { id, part, mayBeDone, check } = context;
    const followup = followupIn(part);
    const copy = mayBeDone ? await findCopy(context) : undefined;
    await check();
    if (copy && part.sent) await updateNetFollowup(id, copy, bodyOf(followup));
    const stored = copy ?? (await addNetFollowup(id, bodyOf(followup)));
    await check();
    await keepOnPhone(id, followup, stored);
    return stored;
  },
  async undo(context) {
    const present = presentId(context.part.key);
    const there = present === context.part.key ? await findCopy(context) : present;
    await context.check();
    await remove(context, followupIn(context.part), there);
  },
});

registerPart(FOLLOWUP_CHANGE_PART, {
  target: ({ id }) => String(id),
  async send(context) {
    const { id, part, check } = context;
    const followup = followupIn(part);
    const there = serverIdOf(followup);
    if (followup._deleted) return remove(context, followup, there);
    if (there) await updateNetFollowup(id, there, bodyOf(followup));
    await check();
    await keepOnPhone(id, followup, there);
  },
});

const changeOf = (followup: LeadFollowup): Part => ({
  kind: FOLLOWUP_CHANGE_PART,
  key: makeId('change', 9),
  data: followup,
  ...(!serverIdOf(followup) && { after: followup.id }),
});

const isOnPhoneOnly = async (id: string): Promise<boolean> =>
  (await getAppMode()) === 'offline' || (await privateLeadTest())({ id });

/**
 * Saves a new or changed follow-up together with the resulting changes of its lead. Throws when the backend
 * refuses the follow-up while the form is open; nothing is saved then.
 */
export const saveLeadFollowup = (
  { _pendingSync, _refused, ...given }: LeadFollowup,
  changes: LeadFields,
  name?: string,
): Promise<Pick<Sent, 'isWaiting' | 'failures'>> =>
  markingChange(async () => {
    const followup = definedFields({ ...given, updated_at: new Date().toISOString() }) as LeadFollowup;
    const leadId = String(followup.customer_id);
    const hasChanges = Object.keys(definedFields(changes)).length > 0;
    if (await isOnPhoneOnly(leadId)) {
      await saveCachedFollowup(followup, { keepsTime: true });
      if (hasChanges) await updateLocalOutcallCustomer(leadId, changes);
      return { isWaiting: false, failures: [] };
    }
    const waiting = await saveOfFollowup(followup.id);
    const isKnown = serverIdOf(followup) || (waiting && waiting.refused === undefined);
    const own = isKnown ? changeOf(followup) : { kind: FOLLOWUP_PART, key: followup.id, data: followup };
    const parts = hasChanges ? [own, changePart(changes)] : [own];
    if (waiting?.refused !== undefined) {
      const changed = (save: Save): Save => ({
        ...save,
        parts: [own, ...save.parts.filter(({ key }) => key !== own.key), ...parts.slice(1)],
      });
      // Each change contains the whole follow-up, so the new one replaces older ones.
      const isOlder = ({ kind, data }: Part) => kind === FOLLOWUP_CHANGE_PART && data.id === followup.id;
      return sendAgain(pendingLeads, waiting.key, changed, isOlder);
    }
    const time = new Date().toISOString();
    const [sent] = await storeAndSend(pendingLeads, [{ id: presentId(leadId), name, time, parts }]);
    if (sent!.refusal) throw sent!.refusal;
    return sent!;
  });

/** Deletes a follow-up. A mark on the phone hides it from then on. */
export const deleteLeadFollowup = (followup: LeadFollowup, lead: string): Promise<void> =>
  markingChange(async () => {
    const { _pendingSync, _refused, ...known } = followup;
    const leadId = String(followup.customer_id || lead);
    const updated_at = new Date().toISOString();
    const record = { ...known, customer_id: leadId, updated_at, _deleted: true } as LeadFollowup;
    if (!(await isOnPhoneOnly(leadId))) {
      await pendingLeads.undo(followup.id);
      // A follow-up that was being sent has reached the backend by now and must be deleted there.
      if (serverIdOf(followup)) {
        const [time, name] = [new Date().toISOString(), cachedLead(presentId(leadId))?.name];
        await storeAndSend(pendingLeads, [{ id: presentId(leadId), name, time, parts: [changeOf(record)] }]);
        return;
      }
    }
    await saveCachedFollowup(record);
  });
