import type { CalendarEvent } from './types';

export const movedTo = <Event extends CalendarEvent>(event: Event, startAt: Date): Event => ({
  ...event,
  startAt,
  endAt: new Date(startAt.getTime() + event.endAt.getTime() - event.startAt.getTime()),
});
