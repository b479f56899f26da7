/** Reminders, the calendar and messages: what other features may use. */
export { isNativePlatform, requestPermissionWithFallback } from './calendar/calendarEvents';
export { removeFollowUpEvent, syncFollowUpEvent } from './calendar/followUpEvents';
export {
  addLocalMessage,
  getLocalMessages,
  type LocalMessage,
  mergeLocalMessages,
  readLocalMessages,
  saveLocalMessages,
} from './messages/messageStore';
export { getLocalUnreadCount } from './messages/messageSync';
export {
  hasNotificationPermission,
  openNotificationSettings,
  requestNotificationPermission,
} from './notifications/notificationHelpers';
export { rescheduleAllNotifications } from './notifications/reminderNotifications';
export { DEFAULT_WARNING_CONFIG, loadWarningConfig, type WarningConfig } from './warnings/warningConfig';
