/** Reminders in both editions, and which follow-ups stand in the phone's calendar. */
export { handAgreedOver, noteAgreed } from './agreedTimes';
export * from './calendarSyncMap';
export * from './calendarUpkeep';
export { deleteEvent, eventStart, noteEventMoment } from './eventMoments';
export * from './followUps';
export { moveFollowUpEvent, moveReminders } from './moving';
export * from './offlineMessages';
export * from './periods';
export * from './reminders';
export * from './ringing';
