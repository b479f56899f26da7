import { newestLoad } from '@/core/lib/async';
import { getAppMode } from '@/core/session/connectionMode';
import { sessionMark } from '@/core/session/netToken';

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
 * Keeps the phone's messages and the backend's in step. The backend's word wins, so a page that it answered before the
 * user read or deleted something is not used.
 */
const pulls = newestLoad();
let marksSent: Promise<unknown> = Promise.resolve();

/** Copies the backend's newest messages to the phone. Never fails; false when the backend has not answered. */
export async function pullServerMessages(): Promise<boolean> {
  const hasEnded = sessionMark();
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

/** Fails when the phone cannot store it; the backend is told without waiting for it. */
export async function markMessagesRead(ids: readonly string[]): Promise<void> {
  await markLocalMessagesRead(ids);
  const serverIds = ids.flatMap((id) => serverMessageIdOf(id) ?? []);
  if (serverIds.length === 0) return;
  pulls.stop();
  marksSent = Promise.allSettled([marksSent, markServerMessagesRead(serverIds)]).then(() => undefined);
}

/**
 * The one count of titles and badges: the backend's unread messages and the app's own notices, or what is unread on the
 * phone while the backend does not answer. Never fails.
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

/** One after another; answers the ids of those that the backend no longer has. */
async function deleteServerMessages(ids: readonly string[], hasEnded: () => boolean): Promise<string[]> {
  const gone: string[] = [];
  try {
    for (const id of ids) {
      const serverId = serverMessageIdOf(id);
      if (serverId && !hasEnded() && (await deleteNetMessage(serverId))) gone.push(id);
    }
  } catch {
    // without network the rest are not tried
  }
  return gone;
}

/**
 * Answers the ids of those that are gone. One of the backend's goes only when it is gone there: else the next pull would
 * bring it back.
 */
export async function deleteMessages(ids: readonly string[]): Promise<Set<string>> {
  const hasEnded = sessionMark();
  const isNetwork = (await getAppMode()) === 'network';
  const own = ids.filter((id) => !isNetwork || !serverMessageIdOf(id));
  const gone = new Set([...own, ...(isNetwork ? await deleteServerMessages(ids, hasEnded) : [])]);
  if (hasEnded() || gone.size === 0) return new Set();
  pulls.stop();
  await deleteLocalMessages([...gone]);
  return gone;
}
