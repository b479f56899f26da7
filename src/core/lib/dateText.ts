import { toLocalDateKey, twoDigits } from './dateKeys';
import { type Moment, timeOf, toDate } from './moments';

/** Written by hand: the phone's engine and the browser's word dates differently. */
const WEEKDAYS = ['星期日', '星期一', '星期二', '星期三', '星期四', '星期五', '星期六'];

export function weekdayText(value: Moment): string {
  return WEEKDAYS[toDate(value).getDay()] ?? '';
}

/** "2026年3月5日", the empty text for what is no date. */
export function chineseDate(value: Moment): string {
  const date = toDate(value);
  if (Number.isNaN(date.getTime())) return '';
  return `${date.getFullYear()}年${date.getMonth() + 1}月${date.getDate()}日`;
}

/** "2026年3月5日 星期四" */
export function chineseDateWithWeekday(value: Moment): string {
  const text = chineseDate(value);
  return text && `${text} ${weekdayText(value)}`;
}

/** "2026/3/5", the empty text for what is no date. */
export function shortDate(value: unknown): string {
  const date = new Date(timeOf(value));
  return Number.isNaN(date.getTime()) ? '' : `${date.getFullYear()}/${date.getMonth() + 1}/${date.getDate()}`;
}

/** "09:07" */
export function timeText(value: Moment): string {
  const date = toDate(value);
  return Number.isNaN(date.getTime()) ? '' : `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** "2026-03-05 09:07" */
export function momentText(value: Moment): string {
  const time = timeText(value);
  return time && `${toLocalDateKey(toDate(value))} ${time}`;
}

/** "2024/03/07 09:05:02" */
export function slashedMomentText(value: Moment): string {
  const text = momentText(value);
  return text && `${text.replaceAll('-', '/')}:${twoDigits(toDate(value).getSeconds())}`;
}

/** "2024年03月07日 星期四 09:05" */
export function chineseMomentText(value: Moment): string {
  const [year, month, day] = toLocalDateKey(toDate(value)).split('-');
  return day ? `${year}年${month}月${day}日 ${weekdayText(value)} ${timeText(value)}` : '';
}

/** The date as it is written at the beginning of a text, "2025-03-07" or a whole time stamp; null for other texts. */
function writtenDate(text: string): { text: string; date: Date } | null {
  const parts = text.split('-').map((part) => parseInt(part, 10));
  const [year = NaN, month = NaN, day = NaN] = parts;
  if (parts.length !== 3 || parts.some(Number.isNaN)) return null;
  return { text: `${year}年${month}月${day}日`, date: new Date(year, month - 1, day) };
}

/** "2025-03-07" → "2025年3月7日". Texts of another form are shown as they are. */
export const formatDateDisplay = (text: string | null | undefined): string =>
  text ? (writtenDate(text)?.text ?? text) : '';

/** "2025-03-07" → "2025年3月7日 星期五". Texts of another form are shown as they are. */
export function formatDateWithWeekDay(text: string | null | undefined): string {
  const written = text ? writtenDate(text) : null;
  return written ? `${written.text} ${weekdayText(written.date)}` : (text ?? '');
}

/** The phone's own day of a moment, with its weekday. What cannot be read is shown as it is. */
export const formatDayWithWeekDay = (value: Moment | null | undefined): string =>
  value ? chineseDateWithWeekday(value) || String(value) : '';

/** A server time stamp with a fraction of a second as "YYYY-MM-DD HH:mm:ss" local time; other texts unchanged. */
export function convertToLocalTimeStr<Text extends string | null | undefined>(text: Text): Text | string {
  const parts = /^(\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2})\.(\d{1,6})\d*(.*)$/.exec(text ?? '');
  if (!parts) return text;
  const [, moment, fraction = '', zone = ''] = parts;
  const date = toDate(`${moment}.${fraction.slice(0, 3)}${zone || 'Z'}`);
  if (Number.isNaN(date.getTime())) return text;
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${toLocalDateKey(date)} ${time}`;
}
