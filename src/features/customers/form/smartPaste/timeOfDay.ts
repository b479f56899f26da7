import { twoDigits } from '@/core/lib/dateKeys';

/** A time of day as people write it: 下午3点半. */

const DIGITS = '一二三四五六七八九';
const NUMERAL = '[一二两三四五六七八九十]{1,3}';

/** Converts a number such as "23", "两" or "二十三". */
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
/** Matches 一点 where it means "a little", not one o'clock: 便宜一点, 晚一点. */
const A_LITTLE =
  /(?<!(?:[天日号午晨上]|[今明当][早晚]|[周期拜][一二三四五六日天末])\s*)一[点时](?![钟半一二三四五十\d])/g;

function hourOf(period: string, word: string): number {
  const hour = numberOf(word);
  if (hour >= 12 || /[晨早]|上午/.test(period)) return hour;
  if (period === '中午') return hour < 6 ? hour + 12 : hour;
  const isSmall = word.length === 1 && hour >= 1 && hour <= 6;
  return period || isSmall ? hour + 12 : hour;
}

/** Returns a time like "15:00". One to six o'clock is in the afternoon unless the text says otherwise. */
export function timeIn(text: string): string | null {
  for (const match of text.replace(A_LITTLE, ' ').matchAll(TIME)) {
    const [, period = '', clockHour, clockMinute, hourWord, half, quarters, minuteWord = '0'] = match;
    const hour = hourOf(period, clockHour ?? hourWord!);
    const minute = half ? 30 : quarters ? 15 * numberOf(quarters) : numberOf(clockMinute ?? minuteWord);
    if (hour <= 23 && minute <= 59) return `${twoDigits(hour)}:${twoDigits(minute)}`;
  }
  return null;
}
