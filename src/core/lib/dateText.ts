import { toLocalDateKey, twoDigits } from './dateKeys';
import { type Moment, timeOf, toDate } from './moments';

/** Not left to the JavaScript engine: phones and browsers format dates differently. */
const WEEKDAYS = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六'];

export function weekdayText(value: Moment): string {
  return WEEKDAYS[toDate(value).getDay()] ?? '';
}

/** Returns "2026年3月5日"; an empty string for an invalid date. */
export function chineseDate(value: Moment): string {
  const date = toDate(value);
  if (Number.isNaN(date.getTime())) return '';
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`;
}

/** Returns "2026年3月5日 星期四". */
export function chineseDateWithWeekday(value: Moment): string {
  const text = chineseDate(value);
  return text && `${text} ${weekdayText(value)}`;
}

/** Returns "2026/3/5"; an empty string for an invalid date. */
export function shortDate(value: unknown): string {
  const date = new Date(timeOf(value));
  return Number.isNaN(date.getTime()) ? '' : `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`;
}

/** Returns "09:07". */
export function timeText(value: Moment): string {
  const date = toDate(value);
  return Number.isNaN(date.getTime()) ? '' : `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** Returns "2026-03-05 09:07". */
export function momentText(value: Moment): string {
  const time = timeText(value);
  return time && `${toLocalDateKey(toDate(value))} ${time}`;
}

/** Returns "2024/03/07 09:05:02". */
export function slashedMomentText(value: Moment): string {
  const text = momentText(value);
  return text && `${text.replaceAll('-', '/')}:${twoDigits(toDate(value).getSeconds())}`;
}

/** Returns "2024年03月07日 星期四 09:05". */
export function chineseMomentText(value: Moment): string {
  const [year, month, day] = toLocalDateKey(toDate(value)).split('-');
  return day ? `${year}年${month}月${day}日 ${weekdayText(value)} ${timeText(value)}` : '';
}

/**
 * Reads the date in "2025-03-07" or a full timestamp as written, without converting time zones; null for other
 * texts.
 */
function writtenDate(text: string): { text: string; date: Date } | null {
  const parts = text.split('-').map((part) => parseInt(part, 10));
  const [year = NaN, month = NaN, day = NaN] = parts;
  if (parts.length !== 3 || parts.some(Number.isNaN)) return null;
  return { text: `${year}年${month}月${day}日`, date: new Date(year, month - 1, day) };
}

/** Converts "2025-03-07" to "2025年3月7日". Texts of another form are shown as they are. */
export const formatDateDisplay = (text: string | null | undefined): string =>
  text ? (writtenDate(text)?.text ?? text) : '';

/** Converts "2025-03-07" to "2025年3月7日 星期五". Texts of another form are shown as they are. */
export function formatDateWithWeekDay(text: string | null | undefined): string {
  const written = text ? writtenDate(text) : null;
  return written ? `${written.text} ${weekdayText(written.date)}` : (text ?? '');
}

/** Formats the local date of a moment with its weekday. An invalid value is returned as it is. */
export const formatDayWithWeekDay = (value: Moment | null | undefined): string =>
  value ? chineseDateWithWeekday(value) || String(value) : '';

/** Converts a server timestamp with fractional seconds to local "YYYY-MM-DD HH:mm:ss"; keeps other texts. */
export function convertToLocalTimeStr<Text extends string | null | undefined>(text: Text): Text | string {
  const parts = /^(\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2})\.(\d{1,6})\d*(.*)$/.exec(text ?? '');
  if (!parts) return text;
  const [, moment, fraction = '', zone = ''] = parts;
  const date = toDate(`${moment}.${fraction.slice(0, 3)}${zone || 'Z'}`);
  if (Number.isNaN(date.getTime())) return text;
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${toLocalDateKey(date)} ${time}`;
}
