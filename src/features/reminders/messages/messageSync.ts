import { newestLoad } from '@/core/lib/async';
import { getAppMode } from '@/core/session/connectionMode';
import { createSessionEndCheck } from '@/core/session/netToken';

import {
  deleteLocalMessages,
  getUnreadMessages,
  markLocalMessagesRead,
  NET_MESSAGE_KEY_PREFIX,
  serverMessageIdOf,
  syncRemoteMessagesToLocal,
} from './messageStore';
import {
  countUnreadNetMessages,
  deleteNetMessage,
  listNetMessages,
  markServerMessagesRead,
  MESSAGE_PAGE_SIZE,
} from './netMessages';

/**
 * Keeps the messages of phone and backend in sync. The backend wins, so an answer from before the user read or
 * deleted something is discarded.
 */

const pulls = newestLoad();
let marksSent: Promise<unknown> = Promise.resolve();

/**
 * Copies the backend's newest messages to the phone. Returns false when the backend didn't answer. Never
 * throws.
 */
export async function pullServerMessages(): Promise<boolean> {
  const hasEnded = createSessionEndCheck();
  const isCurrent = pulls.start();
  // A token may outlive a change of edition; an account's messages must not reach the offline edition's list.
  if ((await getAppMode()) === 'offline') return true;
  await marksSent;
  const messages = await listNetMessages(MESSAGE_PAGE_SIZE).catch(() => null);
  if (!messages) return false;
  if (hasEnded() || !isCurrent()) return true;
  await syncRemoteMessagesToLocal(
    messages.map(({ id, title, isBroadcast, ...rest }) => ({
      ...rest,
      key: NET_MESSAGE_KEY_PREFIX + id,
      title: isBroadcast ? `📢 ${title}` : title,
    })),
  );
  return true;
}

/** Marks messages as read. Throws when the phone can't store that; doesn't wait for the backend. */
export async function markMessagesRead(ids: readonly string[]): Promise<void> {
  await markLocalMessagesRead(ids);
  const serverIds = ids.flatMap((id) => serverMessageIdOf(id) ?? []);
  if (serverIds.length === 0) return;
  pulls.stop();
  marksSent = Promise.allSettled([marksSent, markServerMessagesRead(serverIds)]).then(() => undefined);
}

/**
 * Returns the unread count for all titles and badges: the backend's unread messages and the app's own notices.
 * While the backend doesn't answer, those on the phone are counted. Never throws.
 */
export async function getLocalUnreadCount(): Promise<number> {
  const countOnBackend = async () => {
    if ((await getAppMode()) === 'offline') return null;
    await marksSent;
    return countUnreadNetMessages();
  };
  const onBackend = await countOnBackend().catch(() => null);
  const unread = await getUnreadMessages();
  if (onBackend === null) return unread.length;
  return onBackend + unread.filter(({ id }) => !serverMessageIdOf(id)).length;
}

/** Deletes messages on the backend one by one. Returns the ids of those that it no longer has. */
async function deleteServerMessages(ids: readonly string[], hasEnded: () => boolean): Promise<string[]> {
  const gone: string[] = [];
  try {
    for (const id of ids) {
      const serverId = serverMessageIdOf(id);
      if (serverId && !hasEnded() && (await deleteNetMessage(serverId))) gone.push(id);
    }
  } catch {
    // The backend wasn't reached, so the remaining messages aren't tried.
  }
  return gone;
}

/**
 * Deletes messages and returns the ids of those that are gone. One of the backend's is only removed once it is
 * gone there: otherwise the next pull would bring it back.
 */
export async function deleteMessages(ids: readonly string[]): Promise<Set<string>> {
  const hasEnded = createSessionEndCheck();
  const isNetwork = (await getAppMode()) === 'network';
  const own = ids.filter((id) => !isNetwork || !serverMessageIdOf(id));
  const gone = new Set([...own, ...(isNetwork ? await deleteServerMessages(ids, hasEnded) : [])]);
  if (hasEnded() || gone.size === 0) return new Set();
  pulls.stop();
  await deleteLocalMessages([...gone]);
  return gone;
}
