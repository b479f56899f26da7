import { createSignOutCheck, isSessionReadyForNotificationNavigation } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { forgoCameraOpening } from '@/core/start/cameraAutoOpen';
import { notifications } from '@/platform/notifications';
import type { NotificationEvent } from '@/platform/notifications/types';
import { type Fields, firstNonEmpty, trimmedText } from '@/records/base/fields';

interface Tap {
  data: Fields;
  /** Whether the tap started the app. */
  isLaunch: boolean;
}

/** The app needs a moment to come to the front. */
const RUNNING_DELAY_MS = 400;
const LAUNCH_DELAY_MS = 600;
/**
 * Equal taps within this time count as one. Later ones are new: a message's notification stays in the list, and
 * all taps on it look the same.
 */
const SAME_TAP_MS = 10_000;

/**
 * Reports each tap on a notification once to all listeners, and opens its screen when the app is ready for it.
 */
export class Taps {
  private readonly listeners = new Set<(tap: Tap) => void>();
  private stopHearing = () => {};
  private launch: Promise<void> | null = null;
  private last = { key: '', toldAt: 0 };
  private leaveStart = () => {};
  private readonly startLeft = new Promise<void>((resolve) => (this.leaveStart = resolve));

  listen(listener: (tap: Tap) => void): () => void {
    if (this.listeners.size === 0) {
      const launch = (this.launch ??= notifications.launchingTap().then(
        (event) => void (event && this.tell(event, true)),
        () => undefined,
      ));
      // The phone may report the launching tap here as well. Waiting for it keeps it from being handled twice.
      this.stopHearing = notifications.onTapped((event) => void launch.then(() => this.tell(event, false)));
    }
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
      if (this.listeners.size === 0) this.stopHearing();
    };
  }

  /** Called when the tabs are shown. Before that, the app's start would replace any screen that is opened. */
  handleTabsShown(): void {
    this.leaveStart();
  }

  /** Opens the tap's screen after a short delay, if somebody is signed in and still is by then. */
  async follow({ isLaunch }: Tap, open: () => void): Promise<void> {
    const hasSignedOut = createSignOutCheck();
    if (!(await isSessionReadyForNotificationNavigation())) return;
    if (isLaunch) {
      forgoCameraOpening();
      await Promise.all([delay(LAUNCH_DELAY_MS), this.startLeft]);
    } else await delay(RUNNING_DELAY_MS);
    if (!hasSignedOut()) open();
  }

  private tell({ data, date }: NotificationEvent, isLaunch: boolean): void {
    const subject = trimmedText(firstNonEmpty(data, 'reminderId', 'messageId', 'customerId'));
    const key = `${subject}@${date}`;
    if (!subject || (key === this.last.key && Date.now() - this.last.toldAt < SAME_TAP_MS)) return;
    this.last = { key, toldAt: Date.now() };
    for (const listener of this.listeners) listener({ data, isLaunch });
  }
}

export const taps = new Taps();
