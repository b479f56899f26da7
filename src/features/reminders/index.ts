/** Reminders, the calendar and messages: what other features may use. */
export { eventOf } from './appointments/editing/reminderWork';
export {
  type CalendarEventInput,
  isNativePlatform,
  requestCalendarPermission,
  requestPermissionWithFallback,
  restoreCalendarEvent,
} from './calendar/calendarEvents';
export {
  correctFollowUpEvent,
  followUpEventOf,
  removeFollowUpEvent,
  syncFollowUpEvent,
} from './calendar/followUpEvents';
export {
  addLocalMessage,
  getLocalMessages,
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
export { DEFAULT_WARNING_CONFIG, loadWarningConfig } from './warnings/warningConfig';
