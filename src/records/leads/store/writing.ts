import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { definedFields, trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { RefusedError } from '@/records/base/requests';
import {
  isPendingId,
  createsRecord,
  type NewSave,
  type Part,
  presentId,
  recordIdsRead,
  type Save,
  sendAgain,
  type Sent,
  storeAndSend,
} from '@/records/queue';
import { refuseSealedText } from '@/records/base/sealedText';

import { changePart, LEAD_CHANGE_PART, LEAD_PART, pendingLeads } from '../pendingQueue';
import { cachedLead } from './leadRecordCache';
import { markingChange } from './changeMark';
import { deleteNetLead, deleteNetLeads, updateNetLead } from './onBackend';
import { putLeadsOnPhone, removeLeadsOnPhone, updateLeadOnPhone } from './onPhone';
import { privateLeadTest } from './privateLeads';
import { type LeadFields, withTwins } from './rows';
import { getPendingLeadCreateViews } from './waiting';

const now = () => new Date().toISOString();

export const addLocalOutcallCustomer = (lead: LeadFields): Promise<SavedLead> => add([lead]);

/**
 * Adds many leads at once, for imports. A refused lead doesn't stop the others; the first refusal is thrown at
 * the end.
 */
export const addLocalOutcallCustomers = async (leads: readonly LeadFields[]): Promise<void> =>
  void (await add(leads));

/**
 * Replaces the phone's table when a backup is restored or merged. In the network edition only private leads are
 * stored there; the others are sent to the backend.
 */
export const saveLocalOutcallCustomers = async (leads: readonly LeadFields[]): Promise<void> =>
  void (await add(leads, { alone: true }));

const add = (leads: readonly LeadFields[], { alone = false } = {}): Promise<SavedLead> =>
  markingChange(async () => {
    const staysHere = (await getAppMode()) === 'offline' ? () => true : await privateLeadTest();
    const here = leads.filter(staysHere);
    if (alone || here.length > 0) await putLeadsOnPhone(here, { alone });
    return addOnBackend(leads.filter((lead) => !staysHere(lead)));
  });

async function addOnBackend(leads: readonly LeadFields[]): Promise<SavedLead> {
  if (leads.length === 0) return { isWaiting: false };
  const waiting = await getPendingLeadCreateViews();
  const changes = new Map<string, LeadFields>();
  const saves: NewSave[] = [];
  for (const lead of leads) {
    // The lead was waiting when the backup was made and still is, so it must not be created twice.
    const known = waiting.find(({ id }) => id === presentId(trimmedText(lead.id)));
    if (!known) {
      saves.push(newLead(lead));
      continue;
    }
    const changed = differences(lead, known);
    if (Object.keys(changed).length > 0) changes.set(known.id, changed);
  }
  const sent = [...(await storeAndSend(pendingLeads, saves)), ...(await changeInNetwork(changes)).values()];
  const refused = sent.find(({ refusal }) => refusal);
  if (refused) throw refused.refusal!;
  return { isWaiting: sent.some(({ isWaiting }) => isWaiting) };
}

const differences = ({ id: _, field_times, ...lead }: LeadFields, before: Lead): LeadFields =>
  Object.fromEntries(Object.entries(definedFields(lead)).filter(([field, value]) => value !== before[field]));

const nameOf = ({ name, customer_name }: LeadFields) => trimmedText(name ?? customer_name) || undefined;

/**
 * Creates the save of a new lead. Every attempt sends the same id, so that the backend doesn't create a
 * second lead.
 */
function newLead({ _pendingSync, _refused, field_times, ...lead }: LeadFields): NewSave {
  refuseSealedText(lead);
  const known = presentId(trimmedText(lead.id));
  const id = isPendingId(known) ? known : makeId('pending_lead', 5);
  const time = now();
  const view = { ...withTwins(lead), id, created_at: lead.created_at || time, updated_at: time };
  const part = { kind: LEAD_PART, key: id, data: { ...lead, id: known || id } };
  return { id, name: nameOf(lead), time, parts: [part], view };
}

/** The result of a save: whether it is still waiting on the phone, or was refused by the backend. */
export type SavedLead = Pick<Sent, 'isWaiting' | 'refusal'>;

/** Changes only the given fields; null clears a field. Offline, an unknown id is ignored. */
export async function updateLocalOutcallCustomer(id: string, changes: LeadFields): Promise<SavedLead> {
  const saved = (await updateLocalOutcallCustomers(new Map([[id, changes]]))).get(id)!;
  if (saved.refusal) throw saved.refusal;
  return saved;
}

/** Changes many leads at once, by id, in a single write. Takes no longer than changing one. */
export async function updateLocalOutcallCustomers(
  changes: ReadonlyMap<string, LeadFields>,
): Promise<Map<string, SavedLead>> {
  if (changes.size === 0) return new Map();
  return markingChange(async () => {
    const staysHere = (await getAppMode()) === 'offline' ? () => true : await privateLeadTest();
    const saved = new Map<string, SavedLead>();
    const others = new Map<string, LeadFields>();
    for (const [id, fields] of changes) {
      if (staysHere({ id })) saved.set(id, await refusalOf(() => updateLeadOnPhone(id, fields)));
      else others.set(id, fields);
    }
    return new Map([...saved, ...(await changeInNetwork(others))]);
  });
}

/**
 * Stores the position found for the lead's address. It is never queued: by the time it was sent, the lead might
 * have another address.
 */
export const placeLocalOutcallCustomer = (
  given: string,
  position: { latitude: number; longitude: number },
): Promise<void> =>
  markingChange(async () => {
    await recordIdsRead();
    const id = presentId(given);
    if ((await getAppMode()) === 'offline' || (await privateLeadTest())({ id }))
      await updateLeadOnPhone(id, position);
    else if (!isPendingId(id)) await updateNetLead(id, position);
  });

async function refusalOf(work: () => Promise<unknown>): Promise<SavedLead> {
  try {
    await work();
    return { isWaiting: false };
  } catch (error) {
    return { isWaiting: false, refusal: error as Error };
  }
}

async function changeInNetwork(changes: ReadonlyMap<string, LeadFields>): Promise<Map<string, SavedLead>> {
  const saved = new Map<string, SavedLead>();
  const saves = new Map<string, NewSave>();
  const creations = changes.size > 0 ? await pendingLeads.listStrict(createsRecord) : [];
  for (const [given, fields] of changes) {
    const id = presentId(given);
    const waiting = creations.find((save) => save.id === id);
    const name = nameOf(fields) ?? waiting?.name ?? nameOf(cachedLead(id) ?? {});
    // A refused lead goes out again even when its user saves the form unchanged.
    if (waiting?.refused !== undefined) saved.set(given, await refusalOf(() => tryAgain(waiting, fields)));
    else if (Object.keys(definedFields(fields)).length === 0) saved.set(given, { isWaiting: false });
    else if (isPendingId(id) && !waiting) saved.set(given, { isWaiting: false, refusal: unknownLead() });
    else saves.set(given, { id, name, time: now(), parts: [changePart(fields)] });
  }
  const sent = await storeAndSend(pendingLeads, [...saves.values()]);
  [...saves.keys()].forEach((given, index) => saved.set(given, sent[index]!));
  return saved;
}

const unknownLead = () => new RefusedError('未找到该线索客户数据', 404);

/**
 * Retries a new lead that the backend refused, with the changes. An earlier attempt may have created it with
 * the old values, and a retry doesn't overwrite these, so the changes are sent separately as well.
 */
function tryAgain(refused: Save, fields: LeadFields): Promise<SavedLead> {
  const isChange = ({ kind }: Part) => kind === LEAD_CHANGE_PART;
  const changed = (save: Save, taken: readonly Part[]): Save => {
    const earlier = [...save.parts.filter(isChange), ...taken].map(({ data }) => data);
    const given: LeadFields = Object.assign({}, ...earlier, withTwins(fields));
    const change = Object.keys(given).length > 0 ? [changePart(given)] : [];
    const parts = save.parts
      .filter((part) => !isChange(part))
      .map((part) =>
        part.kind === LEAD_PART ? { ...part, data: { ...part.data, ...given, id: part.data.id } } : part,
      );
    return {
      ...save,
      name: nameOf(given) ?? save.name,
      parts: [...parts, ...change],
      view: { ...save.view, ...given, id: save.id, updated_at: now() },
    };
  };
  return sendAgain(pendingLeads, refused.key, changed, isChange);
}

/**
 * Deletes a lead with its follow-ups. In the network edition nothing is queued: when the backend refuses,
 * nothing is deleted.
 */
export const deleteLocalOutcallCustomer = (id: string): Promise<void> =>
  markingChange(async () => {
    if ((await getAppMode()) === 'offline' || (await privateLeadTest())({ id }))
      return removeLeadsOnPhone([id]);
    if (!(await pendingLeads.dropCreate(id)) && !isPendingId(presentId(id))) {
      await deleteNetLead(presentId(id));
      await dropWaiting([presentId(id)]);
    }
    await removeCopies([id]);
  });

/** Drops waiting changes of deleted leads. The backend would refuse them, and the user would get a message. */
async function dropWaiting(ids: readonly string[]): Promise<void> {
  const gone = new Set(ids);
  await pendingLeads.drop((save) => gone.has(presentId(save.id))).catch(() => undefined);
}

/** Removes the phone's rows, follow-ups and cached copies of leads that were deleted on the backend. */
const removeCopies = (ids: readonly string[]): Promise<void> =>
  removeLeadsOnPhone([...ids, ...ids.map(presentId)]).catch(() => undefined);

/** Deletes leads. `skipped` counts those that the backend refused to delete or did not know. */
export const deleteLocalOutcallCustomers = (
  given: readonly unknown[],
): Promise<{ deleted: string[]; skipped: number }> =>
  markingChange(async () => {
    const ids = given.map(trimmedText).filter(Boolean);
    if (ids.length === 0) return { deleted: [], skipped: 0 };
    const isPrivate = (await getAppMode()) === 'offline' ? () => true : await privateLeadTest();
    // Asks the backend first: if it refuses, nothing is deleted on the phone either.
    const gone = new Set(await deleteInNetwork(ids.filter((id) => !isPrivate({ id }))));
    const here = ids.filter((id) => isPrivate({ id }));
    await removeLeadsOnPhone(here);
    const deleted = ids.filter((id) => here.includes(id) || gone.has(id));
    return { deleted, skipped: ids.length - deleted.length };
  });

async function deleteInNetwork(ids: readonly string[]): Promise<string[]> {
  await recordIdsRead();
  const onBackend = ids.filter((id) => !isPendingId(presentId(id)));
  const deleted = new Set(onBackend.length > 0 ? await deleteNetLeads(onBackend.map(presentId)) : []);
  await dropWaiting([...deleted]);
  const gone = onBackend.filter((id) => deleted.has(presentId(id)));
  for (const id of ids.filter((other) => !onBackend.includes(other))) {
    // A lead that left the queue meanwhile has reached the backend.
    if (await pendingLeads.dropCreate(id)) gone.push(id);
    else if (!isPendingId(presentId(id))) gone.push(...(await deleteInNetwork([id])));
  }
  await removeCopies(gone);
  return gone;
}
