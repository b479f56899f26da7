import { addDaysLocal, toLocalDateKey, twoDigits } from '@/core/lib/dateKeys';
import { lookUp } from '@/records/base/fields';

/** A follow-up day and time as people write them: 下周三下午3点再联系. */

const WEEKDAYS = { 一: 1, 二: 2, 三: 3, 四: 4, 五: 5, 六: 6, 日: 7, 天: 7, 末: 6 };
const DAYS_OF_WEEKS = { 一: 7, 两: 14, 二: 14, 三: 21, 四: 28, 半: 15 };
const NUMERALS = ['一', '二', '三', '四', '五', '六', '七', '八', '九', '十', '十一', '十二'];

export const getMonday = (date: Date): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() - ((date.getDay() + 6) % 7));

/** Months count from 1. What lies beyond a month or a year carries into the next. */
function dateOf(year: number, month: number, day: number): Date {
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  return date;
}

type DateRule = readonly [pattern: RegExp, date: (first: string, second: string, third: string) => Date];

function dateRules(now: Date): DateRule[] {
  const [year, month] = [now.getFullYear(), now.getMonth() + 1];
  const inDays = (days: number) => addDaysLocal(now, days);
  const weekday = (weeks: number, day: number) => addDaysLocal(getMonday(now), 7 * weeks + day - 1);
  return [
    [/(\d{4})[-/年.](\d{1,2})[-/月.](\d{1,2})/, (y, m, d) => dateOf(Number(y), Number(m), Number(d))],
    [/(?<![\d:])(\d{1,2})[月/-](\d{1,2})/, (m, d) => dateOf(year, Number(m), Number(d))],
    [/今天|今日|当天/, () => now],
    [/大后天/, () => inDays(3)],
    [/明天|明日/, () => inDays(1)],
    [/后天/, () => inDays(2)],
    [/(?<!\d)(\d+)\s*个?\s*[天日]\s*以?后/, (days) => inDays(Number(days))],
    [/(?<!\d)(\d+)\s*个?\s*(?:周|星期|礼拜)\s*以?后/, (weeks) => inDays(7 * Number(weeks))],
    [/([一两二三四半])\s*个?\s*(?:周|星期|礼拜)\s*以?后/, (weeks) => inDays(lookUp(DAYS_OF_WEEKS, weeks)!)],
    [/(?<!\d)(\d+)\s*个月\s*以?后/, (months) => dateOf(year, month + Number(months), now.getDate())],
    [/半个?月后/, () => inDays(15)],
    [
      /([下本这])\s*个?\s*(?:周|星期|礼拜)\s*([一二三四五六日天末])/,
      (which, day) => weekday(which === '下' ? 1 : 0, lookUp(WEEKDAYS, day)!),
    ],
    [/下(?:周|星期|礼拜)/, () => weekday(1, WEEKDAYS.一)],
    [/周末/, () => weekday(0, WEEKDAYS.末)],
    [/月[底末]/, () => dateOf(year, month + 1, 0)],
    [/下个?月初/, () => dateOf(year, month + 1, 1)],
  ];
}

/** The day key by the first rule that applies. A telephone number before "日后" is no day. */
export function parseSmartDate(text: string, now = new Date()): string | null {
  for (const [pattern, date] of dateRules(now)) {
    const [whole, first = '', second = '', third = ''] = pattern.exec(text) ?? [];
    if (!whole) continue;
    const key = toLocalDateKey(date(first, second, third));
    return /^\d{4}-/.test(key) ? key : null;
  }
  return null;
}

const CLOCK = /(\d{1,2})[:：](\d{2})/;
const PHRASE =
  /(?:(上午|中午|下午|晚上|早上|傍晚)\s*)?([\d一二三四五六七八九十]{1,3})\s*[点时時](半|[\d一二三四五六七八九十]{1,3})?/;

function numberOf(word: string): number | null {
  if (/^\d+$/.test(word)) return Number(word);
  return NUMERALS.indexOf(word) + 1 || null;
}

function hourIn(period: string, hour: number): number {
  if (hour >= 12) return hour;
  if (period === '中午') return 12;
  return ['下午', '晚上', '傍晚'].includes(period) ? hour + 12 : hour;
}

/** "15:00" */
export function parseSmartTime(text: string): string | null {
  const clock = CLOCK.exec(text);
  if (clock && Number(clock[1]) <= 23 && Number(clock[2]) <= 59)
    return `${twoDigits(Number(clock[1]))}:${clock[2]}`;

  const [, period = '', hourWord = '', minuteWord = ''] = PHRASE.exec(text) ?? [];
  const hour = numberOf(hourWord);
  if (hour === null || hour > 23) return null;
  const minutes = minuteWord === '半' ? 30 : (numberOf(minuteWord) ?? 0);
  return `${twoDigits(hourIn(period, hour))}:${twoDigits(minutes)}`;
}
