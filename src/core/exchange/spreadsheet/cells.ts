import { toLocalDateKey, twoDigits } from '@/core/lib/dateKeys';

/** Date and time as shown in a cell, independent of time zones. */
interface CellMoment {
  /** "2026-03-31"; empty for a time alone. */
  day: string;
  /** "09:30" */
  time: string;
}

/** Every cell of a CSV file is a text, so that "007" keeps its zeros. */
type CellValue = string | number | boolean | CellMoment;

export interface Cell {
  value: CellValue;
  /** As the cell's format writes it, which may round: 0.3675 can be "0.37". */
  text: string;
  /** Set for a section heading such as "一、东村": alone in its row, and merged across several columns. */
  isHeading?: true;
}

export const EMPTY_CELL: Cell = { value: '', text: '' };

export const isFilled = (cell: Cell): boolean => typeof cell.value !== 'string' || cell.value.trim() !== '';

/** Number of digits to keep. Further ones are only rounding errors, as in 0.1 + 0.2. */
const SIGNIFICANT_DIGITS = 15;

/** Returns a number with all its digits, never with an exponent. */
export function digitsOf(number: number): string {
  const text = String(Number.isInteger(number) ? number : Number(number.toPrecision(SIGNIFICANT_DIGITS)));
  const [, sign, first, rest = '', exponent] = /^(-?)(\d)(?:\.(\d+))?e(.+)$/.exec(text) ?? [];
  if (!exponent) return text;
  const power = Number(exponent);
  const digits = `${first}${rest}`;
  return sign + (power > 0 ? digits.padEnd(power + 1, '0') : `0.${'0'.repeat(-power - 1)}${digits}`);
}

/** Returns the cell as trimmed text, whatever its format: all digits of a number, a date as "2026-03-31". */
export function cellDigits(cell: Cell | undefined): string {
  const value = cell?.value ?? '';
  if (typeof value === 'number') return digitsOf(value);
  if (typeof value !== 'object') return String(value).trim();
  return value.day && value.time === '00:00' ? value.day : `${value.day} ${value.time}`.trim();
}

/** "合计", "青山镇小计：32户", "东片 汇总", "以上共5户", but not 合计划商贸 */
const TOTAL = /(?:[总合小共累]计|汇总)(?![\u4e00-\u9fa5a-z])|^.{0,2}共\d+[户家]/i;
/** "【东片】", "制表人：王磊", "填表日期：", "注：以上均已签约" */
const REMARK = /^(?:【.*】$|(?:制表|填[表报]|审核|备?注|说明).{0,3}[:：])/;

/** Tells whether a row that begins with this text is a heading, total, author's name or remark. */
export const isNonDataRow = (text: string): boolean =>
  [TOTAL, REMARK].some((beginning) => beginning.test(text.replace(/\s/g, '')));

const DAY = /^(\d{4}|\d\d(?=[.年]))[-/.年](\d{1,2})[-/.月](\d{1,2})[日号]?(?:[T\s]*\d{1,2}[:：]\d{2}.*)?$/;
const DIGITS_OF_DAY = /^(\d{4})(\d{2})(\d{2})$/;

/**
 * Returns the day key of a date cell or text; null for anything else and for a day that doesn't exist. Reads
 * the formats of spreadsheet programs ("2026/3/31", "2026.3.31", "2026年3月31日"), also followed by a time, short
 * years ("26.3.31") and "20260331".
 */
export function cellDay(cell: Cell | undefined): string | null {
  const text = cellDigits(cell);
  const [, digits, month = '', day = ''] = DAY.exec(text) ?? DIGITS_OF_DAY.exec(text) ?? [];
  if (!digits) return null;
  const year = digits.padStart(4, '20');
  const key = `${year}-${month.padStart(2, '0')}-${day.padStart(2, '0')}`;
  return toLocalDateKey(new Date(Number(year), Number(month) - 1, Number(day))) === key ? key : null;
}

const TIME = /^(?:\d{4}-\d{2}-\d{2} )?([01]?\d|2[0-3])[:：]([0-5]\d)(?::[0-5]\d)?(?: ([AP])M)?$/;

/** Returns "09:30" for a time cell and for "9:30", "9:30:00" or "09:30:00 AM"; null for anything else. */
export function cellTime(cell: Cell | undefined): string | null {
  const [, written, minutes, half] = TIME.exec(cellDigits(cell)) ?? [];
  if (!written) return null;
  const hour = half ? (Number(written) % 12) + (half === 'P' ? 12 : 0) : Number(written);
  return `${twoDigits(hour)}:${minutes}`;
}
