import { DAY, type ServiceTime } from '../base/time';
import { badInput } from '../http/refusal';

interface Period {
  key: string;
  label: string;
  /** Days in the service's zone, both included. */
  start: string;
  end: string;
}

/** Formats a day as `YYYY-MM-DD`. Days and months out of range continue in the next or previous one. */
const dayKey = (year: number, month: number, day: number) =>
  new Date(Date.UTC(year, month - 1, day)).toISOString().slice(0, 10);

export function periodOf(time: ServiceTime, query: Partial<Record<string, string>>): Period {
  const key = query.period || 'week';
  const period = (label: string, start: string, end = start) => ({ key, label, start, end });
  const today = time.day();
  const [year, month, day] = today.split('-').map(Number) as [number, number, number];
  const monday = day - ((new Date(today).getUTCDay() + 6) % 7);
  switch (key) {
    case 'today':
      return period('今天', today);
    case 'yesterday':
      return period('昨天', dayKey(year, month, day - 1));
    case 'week':
      return period('本周', dayKey(year, month, monday), dayKey(year, month, monday + 6));
    case 'month':
      return period('本月', dayKey(year, month, 1), dayKey(year, month + 1, 0));
    case 'last_month':
      return period('上月', dayKey(year, month - 1, 1), dayKey(year, month, 0));
    case 'custom': {
      const [start, end] = [time.parse(query.start), time.parse(query.end)];
      if (start === null || end === null || start > end) throw badInput('请选择正确的起止日期');
      return period('自定义', time.day(start), time.day(end));
    }
    default:
      throw badInput('未知的统计周期');
  }
}

/** Returns the start of the period, and the start of the day after it. */
export const boundsOf = (time: ServiceTime, { start, end }: Period): [number, number] => [
  time.parse(start)!,
  time.parse(end)! + DAY,
];
