import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { newestLoad, withTimeout } from '@/core/lib/async';
import { toggled } from '@/core/lib/selection';
import { Watched } from '@/core/lib/Watched';
import { getAppMode } from '@/core/session/connectionMode';
import { createSessionEndCheck } from '@/core/session/netToken';
import { getReachability } from '@/platform/network';
import { showToast } from '@/ui/feedback/toast';

import { generateAutoMessages } from './autoMessages';
import { asRead, getLocalMessages, getUnreadMessages, type LocalMessage } from './messageStore';
import { deleteMessages, getLocalUnreadCount, markMessagesRead, pullServerMessages } from './messageSync';

export type MessageTab = 'all' | 'appointment' | 'system' | 'contract';

interface State {
  tab: MessageTab;
  messages: LocalMessage[];
  unread: number;
  /** Unread messages of all tabs. */
  unreadRows: readonly LocalMessage[];
  loading: 'spinner' | 'pull' | null;
  /** The last load found no connection in the network edition. */
  isCutOff: boolean;
  /** False when the backend didn't answer and only the messages on the phone are shown. */
  isAnswered: boolean;
  /** Null outside of batch mode. */
  selection: ReadonlySet<string> | null;
}

async function isCutOffNow(): Promise<boolean> {
  if ((await getAppMode()) === 'offline') return false;
  return (await getReachability().catch(() => null))?.isConnected === false;
}

/** State and actions of the message centre. */
export class MessageCenter extends Watched<State> {
  private readonly loads = newestLoad();
  /** False until the unread count is known. Until then the messages on the phone are counted. */
  private isCounted = false;

  constructor() {
    super({
      tab: 'all',
      messages: [],
      unread: 0,
      unreadRows: [],
      loading: 'spinner',
      isCutOff: false,
      isAnswered: true,
      selection: null,
    });
  }

  /**
   * Shows the stored messages at once, then adds the backend's messages and the app's own notices as they
   * arrive.
   */
  readonly loadMessages = async (loading: State['loading'] = 'spinner'): Promise<void> => {
    const isNewest = this.loads.start();
    const hasEnded = createSessionEndCheck();
    const show = (changes: Partial<State>) => isNewest() && this.change(changes);
    // Updates rows and count together: the count appears above the rows and would otherwise push them down.
    const showStored = async () => {
      const messages = await getLocalMessages(this.current().tab);
      const unreadRows = await getUnreadMessages();
      show(this.isCounted ? { messages } : { messages, unreadRows, unread: unreadRows.length });
    };
    show({ loading: loading ?? this.current().loading });
    await showStored();
    const isCutOff = await isCutOffNow();
    show({ isCutOff });
    if (hasEnded() || !isNewest()) return;
    let isAnswered = false;
    const joining = Promise.all([
      pullServerMessages().then((hasAnswered) => {
        isAnswered = hasAnswered;
        return showStored();
      }),
      !isCutOff && generateAutoMessages().then(showStored),
    ]);
    await withTimeout(joining, SCREEN_TIMEOUT_MS, 'no answer yet').catch(() => {
      if (this.current().messages.length > 0) show({ loading: null, isAnswered });
    });
    await joining;
    show({ loading: null, isAnswered });
    const unread = await getLocalUnreadCount();
    this.isCounted ||= isNewest();
    show({ unread, unreadRows: await getUnreadMessages() });
  };

  readonly chooseTab = (tab: MessageTab): void => {
    if (tab === this.current().tab) return;
    this.change({ tab, selection: null });
    void this.loadMessages();
  };

  readonly toggleBatchMode = (): void =>
    this.change({ selection: this.current().selection ? null : new Set() });

  readonly toggleAll = (): void => {
    const { messages, selection } = this.current();
    this.change({
      selection: new Set(selection?.size === messages.length ? [] : messages.map(({ id }) => id)),
    });
  };

  /** Selects the message in batch mode, otherwise marks it as read. Returns whether to open it. */
  readonly handleMessagePress = async ({ id, is_read }: LocalMessage): Promise<boolean> => {
    if (!this.current().selection) return is_read || this.markRead(new Set([id]));
    this.change({ selection: toggled(this.current().selection, id) });
    return false;
  };

  readonly handleBatchMarkRead = async (): Promise<void> => {
    const ids = new Set(this.current().selection);
    if (this.unreadAmong(ids) === 0) return showToast({ kind: 'info', title: '所选消息均已读' });
    if (!(await this.markRead(ids))) return;
    this.change({ selection: null });
    showToast({ kind: 'success', title: '已标记为已读' });
  };

  /** Deletes the selected messages. Those that can't be deleted stay selected. */
  readonly handleBatchDelete = async (): Promise<void> => {
    const ids = [...(this.current().selection ?? [])];
    const gone = await deleteMessages(ids).catch(() => new Set<string>());
    const staying = ids.filter((id) => !gone.has(id));
    const { messages, selection } = this.current();
    this.change({
      messages: messages.filter(({ id }) => !gone.has(id)),
      ...this.unreadWithout(gone),
      selection: selection && staying.length > 0 ? new Set(staying) : null,
    });
    showToast(
      staying.length > 0 ? { kind: 'error', title: '删除失败' } : { kind: 'success', title: '删除成功' },
    );
  };

  private unreadAmong(ids: ReadonlySet<string>): number {
    return this.current().messages.filter(({ id, is_read }) => !is_read && ids.has(id)).length;
  }

  private unreadWithout(ids: ReadonlySet<string>): Pick<State, 'unread' | 'unreadRows'> {
    const { unread, unreadRows } = this.current();
    return {
      unread: Math.max(0, unread - this.unreadAmong(ids)),
      unreadRows: unreadRows.filter(({ id }) => !ids.has(id)),
    };
  }

  private async markRead(ids: ReadonlySet<string>): Promise<boolean> {
    try {
      await markMessagesRead([...ids]);
    } catch {
      showToast({ kind: 'error', title: '操作失败' });
      return false;
    }
    this.change({ messages: asRead(this.current().messages, ids), ...this.unreadWithout(ids) });
    return true;
  }
}
