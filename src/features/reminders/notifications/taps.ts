import { isSessionReadyForNotificationNavigation, signOutMark } from '@/core/guards/signOut';
import { delay } from '@/core/lib/async';
import { forgoCameraOpening } from '@/core/start/cameraAutoOpen';
import { notifications } from '@/platform/notifications';
import type { NotificationEvent } from '@/platform/notifications/types';
import { type Fields, firstGiven, trimmedText } from '@/records/base/fields';

interface Tap {
  data: Fields;
  /** It has started the app. */
  isLaunch: boolean;
}

/** The app needs a moment to come to the front. */
const RUNNING_DELAY_MS = 400;
const LAUNCH_DELAY_MS = 600;
/** A message's notification stays in the list, and every tap on it looks the same: a later one is meant anew. */
const SAME_TAP_MS = 10_000;

/** The taps on notifications, each told once to all who listen, and the moment at which one may open its screen. */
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
      // The phone may report the launching tap here as well: it must be known as such by then.
      this.stopHearing = notifications.onTapped((event) => void launch.then(() => this.tell(event, false)));
    }
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
      if (this.listeners.size === 0) this.stopHearing();
    };
  }

  /** Until then the start of the app would put its own screen in place of any that is opened. */
  tabFrameStands(): void {
    this.leaveStart();
  }

  /** Opens the tap's screen in its time, if somebody is signed in and still is by then. */
  async follow({ isLaunch }: Tap, open: () => void): Promise<void> {
    const hasSignedOut = signOutMark();
    if (!(await isSessionReadyForNotificationNavigation())) return;
    if (isLaunch) {
      forgoCameraOpening();
      await Promise.all([delay(LAUNCH_DELAY_MS), this.startLeft]);
    } else await delay(RUNNING_DELAY_MS);
    if (!hasSignedOut()) open();
  }

  private tell({ data, date }: NotificationEvent, isLaunch: boolean): void {
    const subject = trimmedText(firstGiven(data, 'reminderId', 'messageId', 'customerId'));
    const key = `${subject}@${date}`;
    if (!subject || (key === this.last.key && Date.now() - this.last.toldAt < SAME_TAP_MS)) return;
    this.last = { key, toldAt: Date.now() };
    for (const listener of this.listeners) listener({ data, isLaunch });
  }
}

export const taps = new Taps();
