export interface NotificationChannel {
  channelId: string;
  /** Name shown in the system settings. */
  name: string;
  lightColor: string;
}

type NotificationData = Record<string, unknown>;

export interface NotificationRequest {
  /** Replaces a scheduled notification with the same id. If missing, the platform generates one. */
  id?: string;
  title: string;
  body: string;
  data: NotificationData;
  /** When to show the notification; null for at once. */
  at: Date | null;
  channelId?: string;
  /** The notification stays in the list when it is tapped. */
  keepWhenTapped?: boolean;
}

export interface ScheduledNotification {
  id: string;
  title: string;
  body: string;
  data: NotificationData;
  at: Date | null;
}

/** A notification that has been shown, or the tap on it. */
export interface NotificationEvent {
  id: string;
  title: string;
  body: string;
  data: NotificationData;
  /** When it was shown, in epoch milliseconds. */
  date: number;
}

export interface Notifications {
  hasPermission(): Promise<boolean>;
  askPermission(): Promise<boolean>;
  /** Creates the channel, or renews its name. Its notifications come with sound, vibration and a banner. */
  prepare(channel: NotificationChannel): Promise<void>;
  /** Returns the notification's id. */
  schedule(request: NotificationRequest): Promise<string>;
  scheduled(): Promise<ScheduledNotification[]>;
  cancel(id: string): Promise<void>;
  cancelAll(): Promise<void>;
  /** Removes all notifications that are currently shown. */
  dismissAll(): Promise<void>;
  setBadge(count: number): Promise<void>;
  /** Calls the listener when a notification arrives in the running app. Returns a function to stop. */
  onReceived(listener: (event: NotificationEvent) => void): () => void;
  onTapped(listener: (event: NotificationEvent) => void): () => void;
  /** Returns the notification whose tap started the app, or null. */
  launchingTap(): Promise<NotificationEvent | null>;
}
