import { addDaysLocal, toLocalDateKey, twoDigits } from '@/core/lib/dateKeys';
import { lookUp } from '@/records/base/fields';

/** A follow-up day and time as people write them: 下周三下午3点再联系. */

const WEEKDAYS = { 一: 1, 二: 2, 三: 3, 四: 4, 五: 5, 六: 6, 日: 7, 天: 7, 末: 6 };
const DAYS_OF_WEEKS = { 一: 7, 两: 14, 二: 14, 三: 21, 四: 28, 半: 15 };

export const getMonday = (date: Date): Date =>
  new Date(date.getFullYear(), date.getMonth(), date.getDate() - ((date.getDay() + 6) % 7));

/** Months count from 1. What lies beyond a month or a year carries into the next. */
function dateOf(year: number, month: number, day: number): Date {
  const date = new Date(2000, 0, 1);
  date.setFullYear(year, month - 1, day);
  return date;
}

type DateRule = readonly [pattern: RegExp, date: (first: string, second: string, third: string) => Date];

/** 3-5万度 and 1-2个月 are amounts, no days. */
const NO_UNIT = '(?!\\s*(?:[\\d万千百%度点人个家次天周月年元楼层栋室岁米平公]|\\.\\d|号楼))';
const MONTH_AND_DAY = `(?<![\\d:年月/.-])(1[0-2]|0?[1-9])[月/-](3[01]|[12]\\d|0?[1-9])${NO_UNIT}`;

function dateRules(now: Date): DateRule[] {
  const [year, month] = [now.getFullYear(), now.getMonth() + 1];
  const inDays = (days: number) => addDaysLocal(now, days);
  const weekday = (weeks: number, day: number) => addDaysLocal(getMonday(now), 7 * weeks + day - 1);
  /** More than half a year back means next year. */
  const withoutYear = (m: string, d: string) => {
    const isLongPast = dateOf(year, Number(m), Number(d)) < dateOf(year, month - 6, now.getDate());
    return dateOf(isLongPast ? year + 1 : year, Number(m), Number(d));
  };
  return [
    [/(\d{4})[-/年.](\d{1,2})[-/月.](\d{1,2})/g, (y, m, d) => dateOf(Number(y), Number(m), Number(d))],
    [new RegExp(MONTH_AND_DAY, 'g'), withoutYear],
    [/今天|今日|当天/g, () => now],
    [/大后天/g, () => inDays(3)],
    [/明天|明日/g, () => inDays(1)],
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
    [/月[底末]/g, () => dateOf(year, month + 1, 0)],
    [/下个?月初/g, () => dateOf(year, month + 1, 1)],
  ];
}

/** 今天去了一趟, 合同12月31日到期 */
const OTHER_DAYS =
  /(?:今天|今日|昨天|前天)[^，,。；;\n]*?(?:拜访|(?:[去到来见打]|联系|沟通|上门)[^，,。；;\n]{0,4}?[了过](?!解))|[\d年月日号./-]+到期/g;

/** The text without the days that are no next meeting. */
export const plansIn = (text: string): string => text.replace(OTHER_DAYS, ' ');

/** The day key by the first rule that gives one. What is past or beyond the year 9999 is no next meeting. */
export function parseSmartDate(text: string, now = new Date()): string | null {
  const today = toLocalDateKey(now);
  for (const [pattern, date] of dateRules(now)) {
    for (const [, first = '', second = '', third = ''] of text.matchAll(pattern)) {
      const key = toLocalDateKey(date(first, second, third));
      if (/^\d{4}-/.test(key) && key >= today) return key;
    }
  }
  return null;
}

const DIGITS = '一二三四五六七八九';
const NUMERAL = '[一二两三四五六七八九十]{1,3}';

/** "23", "两" or "二十三" */
function numberOf(word: string): number {
  if (/^\d+$/.test(word)) return Number(word);
  const unit = (digit = '') => (digit === '两' ? 2 : DIGITS.indexOf(digit) + 1);
  const [tens, units] = word.split('十');
  return units === undefined ? unit(tens) : 10 * (tens ? unit(tens) : 1) + (units ? unit(units) : 0);
}

const PERIOD = '凌晨|早上|早晨|上午|中午|下午|傍晚|晚上|[今明当][早晚]';
const TIME = new RegExp(
  `(?:(${PERIOD})\\s*)?` +
    `(?:(?<!\\d)(\\d{1,2})[:：](\\d{2})(?!\\d)|` +
    `(?<![\\d.])(\\d{1,2}|${NUMERAL})\\s*[点时時]钟?(?:(半)|([一三])刻|(\\d{1,2}|${NUMERAL})(?!\\d))?)`,
  'g',
);
/** 便宜一点, 晚一点 */
const A_LITTLE =
  /(?<!(?:[天日号午晨上]|[今明当][早晚]|[周期拜][一二三四五六日天末])\s*)一[点时](?![钟半一二三四五十\d])/g;

function hourOf(period: string, word: string): number {
  const hour = numberOf(word);
  if (hour >= 12 || /[晨早]|上午/.test(period)) return hour;
  if (period === '中午') return hour < 6 ? hour + 12 : hour;
  const isSmall = word.length === 1 && hour >= 1 && hour <= 6;
  return period || isSmall ? hour + 12 : hour;
}

/** "15:00". Without a word for it, one to six o'clock is in the afternoon. */
export function parseSmartTime(text: string): string | null {
  for (const match of text.replace(A_LITTLE, ' ').matchAll(TIME)) {
    const [, period = '', clockHour, clockMinute, hourWord, half, quarters, minuteWord = '0'] = match;
    const hour = hourOf(period, clockHour ?? hourWord!);
    const minute = half ? 30 : quarters ? 15 * numberOf(quarters) : numberOf(clockMinute ?? minuteWord);
    if (hour <= 23 && minute <= 59) return `${twoDigits(hour)}:${twoDigits(minute)}`;
  }
  return null;
}
