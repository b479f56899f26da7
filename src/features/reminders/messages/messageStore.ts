import { currentAccount, OFFLINE } from '@/core/session/account';
import { type JsonEntry, jsonList } from '@/core/storage/jsonEntry';
import { hasValue } from '@/records/base/fields';
import { timeOf } from '@/records/base/times';
import { offlineMessages } from '@/records/reminders';

/**
 * Messages of the message centre: notices that the app creates itself, and copies of the backend's messages.
 * The offline edition has one list, the network edition one for each account. Returned messages must not be
 * modified.
 */
export interface LocalMessage {
  id: string;
  /** "appointment", "contract", "reminder", "system", "approval" or "followup". */
  type: string;
  title: string;
  content: string;
  is_read: boolean;
  created_at: string;
  customerId?: string | number;
  /**
   * Deleted by the user although its reason still exists. Kept, but hidden, until that ends, so that it isn't
   * added again.
   */
  is_dismissed?: boolean;
}

/** A notice that is generated repeatedly. Its key prevents duplicates. */
export interface GeneratedMessage extends Pick<LocalMessage, 'type' | 'title' | 'content'> {
  key: string;
  customerId?: string | number;
}

export interface RemoteMessage extends GeneratedMessage {
  isRead: boolean;
  createdAt?: string;
}

export const NET_MESSAGE_KEY_PREFIX = 'net_';

const LIST_KEY = offlineMessages.key;
const idOfKey = (key: string) => `gen_${key}`;
const NET_ID_PREFIX = idOfKey(NET_MESSAGE_KEY_PREFIX);

export const localIdOf = (serverId: string): string => NET_ID_PREFIX + serverId;

/** Returns the backend's id of a stored copy; null for any other message. */
export function serverMessageIdOf(localId: string | null | undefined): string | null {
  const id = String(localId ?? '');
  return (id.startsWith(NET_ID_PREFIX) && id.slice(NET_ID_PREFIX.length)) || null;
}

const lists = new Map<string, JsonEntry<LocalMessage[]>>();

async function ownList(): Promise<JsonEntry<LocalMessage[]>> {
  const account = await currentAccount();
  const key = account === OFFLINE ? LIST_KEY : `${LIST_KEY}_${account}`;
  const list = lists.get(key) ?? jsonList(key, { keepsParsed: true, asideKey: `unreadable_${key}` });
  lists.set(key, list);
  return list;
}

async function readUnordered(): Promise<LocalMessage[]> {
  try {
    const messages = await (await ownList()).readStrict();
    return messages.filter((message) => message && !message.is_dismissed);
  } catch (error) {
    console.error('[LocalMessage] Failed to read messages:', error);
    return [];
  }
}

/**
 * Sorts messages, newest first. Thousands of notices may share one time, so each time text is parsed only once.
 */
function newestFirst(messages: readonly LocalMessage[]): LocalMessage[] {
  const times = new Map<string, number>();
  const present = messages.filter(Boolean);
  for (const { created_at } of present) {
    if (!times.has(created_at)) times.set(created_at, timeOf(created_at) || 0);
  }
  return present.sort((a, b) => times.get(b.created_at)! - times.get(a.created_at)!);
}

/**
 * Changes the stored list. `work` gets a copy, newest first, and returns null when there is nothing to store.
 */
async function changeMessages(work: (messages: LocalMessage[]) => LocalMessage[] | null): Promise<void> {
  await (await ownList()).change((stored) => work(newestFirst(stored)) ?? stored);
}

/** Returns the messages, newest first. Empty when the list can't be read. */
export async function getLocalMessages(type?: string): Promise<LocalMessage[]> {
  const messages = newestFirst(await readUnordered());
  return !type || type === 'all' ? messages : messages.filter((message) => message.type === type);
}

/** Adds an unread message with the current time. Any other fields given are stored as well. */
export async function addLocalMessage<Given extends Pick<LocalMessage, 'type' | 'title' | 'content'>>(
  fields: Given,
): Promise<LocalMessage> {
  let id = Date.now();
  const created_at = new Date(id).toISOString();
  const message = (): LocalMessage => ({ ...fields, id: String(id), is_read: false, created_at });
  await changeMessages((messages) => {
    const taken = new Set(messages.map((other) => other.id));
    while (taken.has(String(id))) id++;
    return [message(), ...messages];
  });
  return message();
}

/**
 * Merges items into the list with one write, or none when nothing changes. `merge` returns the new entry, or
 * the very one it was given to leave it unchanged.
 */
function mergeIntoList<Item extends GeneratedMessage>(
  items: readonly Item[],
  merge: (item: Item, id: string, known: LocalMessage | undefined) => LocalMessage,
  orderOfNew: (added: LocalMessage[]) => LocalMessage[] = (added) => added,
): Promise<void> {
  return changeMessages((messages) => {
    const stored = new Map(messages.map((message) => [message.id, message]));
    const changed = new Map<string, LocalMessage>();
    for (const item of items) {
      const id = idOfKey(item.key);
      const known = changed.get(id) ?? stored.get(id);
      const merged = merge(item, id, known);
      if (merged !== known) changed.set(id, merged);
    }
    if (changed.size === 0) return null;
    const added = [...changed.values()].filter(({ id }) => !stored.has(id));
    return [...orderOfNew(added), ...messages.map((message) => changed.get(message.id) ?? message)];
  });
}

/**
 * Adds or updates notices. An existing one gets the new texts, but keeps its time and whether it was read.
 * Never throws.
 */
export async function upsertGeneratedMessages(items?: readonly GeneratedMessage[] | null): Promise<void> {
  if (!items?.length) return;
  const now = new Date().toISOString();
  await mergeIntoList(
    items,
    ({ type, title, content, customerId }, id, known) => {
      const said = { title, content, ...(hasValue(customerId) && { customerId }) };
      if (!known) return { id, type, ...said, is_read: false, created_at: now };
      const isSame = known.title === title && known.content === content;
      return isSame && (!hasValue(customerId) || known.customerId === customerId)
        ? known
        : { ...known, ...said };
    },
    (added) => added.reverse(),
  ).catch((error: unknown) => console.error('[LocalMessage] Failed to upsert generated messages:', error));
}

const REASONS = ['apt', 'rem', 'exp'] as const;

/**
 * A notice whose reason can be checked again. It stays listed, or deleted, for as long as the reason exists.
 */
export interface Notice extends GeneratedMessage {
  key: `${(typeof REASONS)[number]}_${string}`;
}

const hasReason = ({ id }: LocalMessage): boolean =>
  REASONS.some((reason) => id.startsWith(idOfKey(`${reason}_`)));

/** Removes the notices whose reason has ended. `valid` are all that still apply. */
export function dropEndedNotices(valid: readonly Notice[]): Promise<void> {
  const ids = new Set(valid.map(({ key }) => idOfKey(key)));
  return changeMessages((messages) => {
    const staying = messages.filter((message) => !hasReason(message) || ids.has(message.id));
    return staying.length < messages.length ? staying : null;
  });
}

/**
 * Adds or updates copies of the backend's messages. An existing one keeps its texts, but takes the backend's
 * read state. Never throws.
 */
export async function syncRemoteMessagesToLocal(items?: readonly RemoteMessage[] | null): Promise<void> {
  if (!items?.length) return;
  const now = new Date().toISOString();
  await mergeIntoList(items, ({ type, title, content, isRead, createdAt, customerId }, id, known) => {
    const customer = hasValue(customerId) && customerId !== known?.customerId ? { customerId } : null;
    if (!known)
      return { id, type, title, content, is_read: isRead, created_at: createdAt || now, ...customer };
    return known.is_read === isRead && !customer ? known : { ...known, is_read: isRead, ...customer };
  }).catch((error: unknown) => console.error('[LocalMessage] Failed to sync remote messages:', error));
}

export const asRead = (messages: readonly LocalMessage[], ids: ReadonlySet<string>): LocalMessage[] =>
  messages.map((message) => (ids.has(message.id) ? { ...message, is_read: true } : message));

export const markLocalMessagesRead = (ids: readonly string[]): Promise<void> =>
  changeMessages((messages) => asRead(messages, new Set(ids)));

export function deleteLocalMessages(ids: readonly string[]): Promise<void> {
  const going = new Set(ids);
  return changeMessages((messages) =>
    messages.flatMap((message) => {
      if (!going.has(message.id)) return message;
      return hasReason(message) ? { ...message, is_dismissed: true } : [];
    }),
  );
}

/** Reads the messages for backups and merges, newest first. Throws when the list can't be read. */
export const readLocalMessages = async (): Promise<LocalMessage[]> =>
  newestFirst(await (await ownList()).readStrict());

/** Replaces the whole list when a backup is restored. */
export const saveLocalMessages = async (messages: readonly LocalMessage[]): Promise<void> =>
  (await ownList()).write([...messages]);

/** Changes the list for a merge, without losing messages that arrive meanwhile. */
export async function mergeLocalMessages(
  change: (messages: readonly LocalMessage[]) => readonly LocalMessage[],
): Promise<void> {
  await (await ownList()).change((stored) => [...change(stored)]);
}

export const getUnreadMessages = async (): Promise<LocalMessage[]> =>
  (await readUnordered()).filter(({ is_read }) => !is_read);
