import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { trimmedText } from '@/records/base/fields';
import { showToast } from '@/ui/feedback/toast';

import {
  getLocalMessages,
  localIdOf,
  type LocalMessage,
  markLocalMessagesRead,
  serverMessageIdOf,
} from './messageStore';
import { deleteMessages } from './messageSync';
import { getNetMessage, type NetMessage } from './netMessages';

interface State {
  isLoading: boolean;
  message: LocalMessage | null;
  /** Empty when the message isn't about a customer. */
  customerId: string;
}

async function askBackend(serverId: string | null): Promise<NetMessage | null> {
  return serverId && (await getAppMode()) === 'network' ? getNetMessage(serverId).catch(() => null) : null;
}

async function findStored(id: string): Promise<LocalMessage | undefined> {
  const messages = await getLocalMessages();
  const withId = (wanted: string) => messages.find((message) => String(message.id) === wanted);
  return withId(id) ?? withId(localIdOf(id));
}

/** Fetches a message only to show it: the next pull stores it. */
async function fetchUnstored(serverId: string): Promise<LocalMessage | null> {
  const net = await askBackend(serverId);
  if (!net) return null;
  const { id, type, title, content, customerId, createdAt = new Date().toISOString() } = net;
  return { id: localIdOf(id), type, title, content, customerId, is_read: true, created_at: createdAt };
}

const namedCustomerId = ({ customerId }: LocalMessage): string => trimmedText(customerId);

/** Returns the id of the message's customer. The backend may know it when the stored message doesn't. */
const resolveCustomerId = async (message: LocalMessage): Promise<string> =>
  namedCustomerId(message) || trimmedText((await askBackend(serverMessageIdOf(message.id)))?.customerId);

/** State of a message's screen. The message is found by its id on the phone or on the backend. */
export class MessageDetail extends Watched<State> {
  private readonly loads = newestLoad();

  constructor() {
    super({ isLoading: true, message: null, customerId: '' });
  }

  async load(id: string): Promise<void> {
    const isNewest = this.loads.start();
    const show = (changes: Partial<State>) => isNewest() && this.change(changes);
    const stored = id ? await findStored(id) : undefined;
    const message = stored ?? (await fetchUnstored(id));
    show({ isLoading: false, message, customerId: message ? namedCustomerId(message) : '' });
    if (!stored) return;
    if (!stored.is_read) {
      await markLocalMessagesRead([stored.id]).catch(() => undefined);
      show({ message: { ...stored, is_read: true } });
    }
    show({ customerId: await resolveCustomerId(stored) });
  }

  /** Deletes the message and tells the user the result. Returns whether it is gone. */
  async delete({ id }: LocalMessage): Promise<boolean> {
    const isGone = await deleteMessages([id]).then(
      (gone) => gone.has(id),
      () => false,
    );
    showToast(isGone ? { kind: 'success', title: '已删除' } : { kind: 'error', title: '删除失败' });
    return isGone;
  }
}
