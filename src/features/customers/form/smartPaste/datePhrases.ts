import { addDaysLocal, toLocalDateKey } from '@/core/lib/dateKeys';
import { lookUp } from '@/records/base/fields';

import { plansIn } from './plans';
import { timeIn } from './timeOfDay';

/** A follow-up day and time as people write them: 下周三下午3点再联系. */

const WEEKDAYS = { 一: 1, 二: 2, 三: 3, 四: 4, 五: 5, 六: 6, 日: 7, 天: 7, 末: 6 };
const DAYS_OF_WEEKS = { 一: 7, 两: 14, 二: 14, 三: 21, 四: 28, 半: 15 };

export const getMonday = (date: Date): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() - ((date.getDay() + 6) % 7));

/** Creates a date. Months count from 1; overflowing days and months carry over. */
function dateOf(year: number, month: number, day: number): Date {
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  return date;
}

type DateRule = readonly [pattern: RegExp, date: (first: string, second: string, third: string) => Date];

/** Excludes amounts such as 3-5万度 and 1-2个月, which aren't dates. */
const NO_UNIT = '(?!\\s*(?:[\\d万千百%度点人个家次天周月年元楼层栋室岁米平公]|\\.\\d|号楼))';
const MONTH_AND_DAY = `(?<![\\d:年月/.-])(1[0-2]|0?[1-9])[月/-](3[01]|[12]\\d|0?[1-9])${NO_UNIT}`;

function dateRules(now: Date): DateRule[] {
  const [year, month] = [now.getFullYear(), now.getMonth() + 1];
  const inDays = (days: number) => addDaysLocal(now, days);
  const weekday = (weeks: number, day: number) => addDaysLocal(getMonday(now), 7 * weeks + day - 1);
  /** Adds the year. A date more than half a year ago is next year's; in January, December is last year's. */
  const withoutYear = (m: number, d: number) => {
    const lastYears = dateOf(year - 1, m, d);
    if (lastYears > dateOf(year, month - 2, now.getDate())) return lastYears;
    const isLongPast = dateOf(year, m, d) < dateOf(year, month - 6, now.getDate());
    return dateOf(isLongPast ? year + 1 : year, m, d);
  };
  return [
    [/(\d{4})[-/年.](\d{1,2})[-/月.](\d{1,2})/g, (y, m, d) => dateOf(Number(y), Number(m), Number(d))],
    [new RegExp(MONTH_AND_DAY, 'g'), (m, d) => withoutYear(Number(m), Number(d))],
    [/今[天日早晚]|当天/g, () => now],
    [/大后天/g, () => inDays(3)],
    [/明[天日早晚]/g, () => inDays(1)],
    [/后天/g, () => inDays(2)],
    [/(?<!\d)(\d+)\s*个?\s*[天日]\s*以?后/g, (days) => inDays(Number(days))],
    [/(?<!\d)(\d+)\s*个?\s*(?:周|星期|礼拜)\s*以?后/g, (weeks) => inDays(7 * Number(weeks))],
    [/([一两二三四半])\s*个?\s*(?:周|星期|礼拜)\s*以?后/g, (weeks) => inDays(lookUp(DAYS_OF_WEEKS, weeks)!)],
    [/(?<!\d)(\d+)\s*个月\s*以?后/g, (months) => dateOf(year, month + Number(months), now.getDate())],
    [/半个?月后/g, () => inDays(15)],
    [
      /([下本这])\s*个?\s*(?:周|星期|礼拜)\s*([一二三四五六日天末])/g,
      (which, day) => weekday(which === '下' ? 1 : 0, lookUp(WEEKDAYS, day)!),
    ],
    [/下(?:周|星期|礼拜)/g, () => weekday(1, WEEKDAYS.一)],
    [/周末/g, () => weekday(0, WEEKDAYS.末)],
    [/下个?月[底末]/g, () => dateOf(year, month + 2, 0)],
    [/(?<!\d)(1[0-2]|0?[1-9])?月[底末]/g, (m) => withoutYear(1 + Number(m || month), 0)],
    [/下个?月初/g, () => dateOf(year, month + 1, 1)],
  ];
}

/**
 * Returns the day key of the next date planned in the text, by the first rule that finds one; today only if no
 * later day is named. Ignores dates in the past and after the year 9999.
 */
export function parseSmartDate(text: string, now = new Date()): string | null {
  const today = toLocalDateKey(now);
  const plans = plansIn(text, now);
  let isToday = false;
  for (const [pattern, date] of dateRules(now)) {
    for (const [, first = '', second = '', third = ''] of plans.matchAll(pattern)) {
      const key = toLocalDateKey(date(first, second, third));
      if (/^\d{4}-/.test(key) && key > today) return key;
      isToday ||= key === today;
    }
  }
  return isToday ? today : null;
}

/** Returns the time of the planned follow-up, such as "15:00"; null if none is named. */
export const parseSmartTime = (text: string, now = new Date()): string | null => timeIn(plansIn(text, now));
