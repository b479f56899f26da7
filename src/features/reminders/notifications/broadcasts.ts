import { createSignOutCheck, NOTIFICATION_KEYS } from '@/core/guards/signOut';
import { getAppMode } from '@/core/session/connectionMode';
import { jsonList } from '@/core/storage/jsonEntry';
import { notifications } from '@/platform/notifications';

import { listNetMessages, type NetMessage } from '../messages/netMessages';
import { attempt } from './attempt';
import {
  initNotificationService,
  REMINDER_CHANNEL,
  requestNotificationPermission,
} from './notificationService';

export type MessageNotificationData = { type: 'message'; messageId: string; customerId?: string };

const LOOKED_AT = 20;
const MOST_AT_ONCE = 5;

const announced = jsonList<string>(NOTIFICATION_KEYS.announcedMessages, { unreadableIsEmpty: true });

function presentBroadcast({ id, title, content, customerId, isBroadcast }: NetMessage) {
  const data: MessageNotificationData = { type: 'message', messageId: id };
  if (customerId !== undefined) data.customerId = String(customerId);
  return attempt('[BroadcastNotifier] present failed:', () =>
    notifications.schedule({
      title: title.replace(/^📢\s*/u, '') || (isBroadcast ? '全体广播' : '新消息'),
      body: content,
      data,
      at: null,
      channelId: REMINDER_CHANNEL,
      keepWhenTapped: true,
    }),
  );
}

/** Announces each of the backend's messages once. It asks the user for the permission no more than once. */
export class Broadcasts {
  private readiness: Promise<boolean> | null = null;

  readonly pollOnce = (): Promise<void> =>
    attempt('[BroadcastNotifier] poll failed:', async () => {
      const hasSignedOut = createSignOutCheck();
      if ((await getAppMode()) !== 'network') return;
      const messages = await listNetMessages(LOOKED_AT);
      await announced.change(async (ids) => {
        const fresh = messages.filter(({ id }) => !ids.includes(id)).slice(0, MOST_AT_ONCE);
        if (fresh.length === 0 || !(await this.ensureReady())) return ids;
        for (const message of fresh) if (!hasSignedOut()) await presentBroadcast(message);
        return hasSignedOut() ? ids : [...ids, ...fresh.map(({ id }) => id)];
      });
    });

  private ensureReady(): Promise<boolean> {
    return (this.readiness ??= initNotificationService().then(requestNotificationPermission));
  }
}
