/** Reminders, the calendar and messages: what other features may use. */
export { isNativePlatform, requestPermissionWithFallback } from './calendarEvents';
export { removeFollowUpEvent, syncFollowUpEvent } from './followUpEvents';
