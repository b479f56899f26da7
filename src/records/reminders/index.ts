/** Reminders of both editions, and the follow-ups in the phone's calendar. */
export { findAttempted, isAlike } from './alike';
export { moveArrangedTime, saveArrangedTime } from './arrangedTimes';
export * from './calendarSyncMap';
export * from './calendarUpkeep';
export { deleteEvent, eventStart, noteEventMoment } from './eventMoments';
export * from './followUps';
export { moveFollowUpEvent, moveReminders } from './moving';
export * from './offlineMessages';
export * from './periods';
export * from './reminders';
export * from './ringing';
