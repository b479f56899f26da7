export interface NotificationChannel {
  channelId: string;
  /** As the user finds it in the system settings. */
  name: string;
  lightColor: string;
}

type NotificationData = Record<string, unknown>;

export interface NotificationRequest {
  /** Takes the place of a scheduled notification with the same id; the platform makes one up when missing. */
  id?: string;
  title: string;
  body: string;
  data: NotificationData;
  /** Null shows it at once. */
  at: Date | null;
  channelId?: string;
  /** Stays in the list when it is tapped. */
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
  /** Answers the notification's id. */
  schedule(request: NotificationRequest): Promise<string>;
  scheduled(): Promise<ScheduledNotification[]>;
  cancel(id: string): Promise<void>;
  cancelAll(): Promise<void>;
  /** Takes away those that are shown. */
  dismissAll(): Promise<void>;
  setBadge(count: number): Promise<void>;
  /** Hears what arrives while the app runs, until the answered function is called. */
  onReceived(listener: (event: NotificationEvent) => void): () => void;
  onTapped(listener: (event: NotificationEvent) => void): () => void;
  /** The tap that started the app. */
  launchingTap(): Promise<NotificationEvent | null>;
}
