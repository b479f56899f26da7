import { toLocalDateKey } from '@/core/lib/dateKeys';
import { timeText } from '@/core/lib/dateText';

import { timeIn } from './timeOfDay';

/** Messages tell what was done, what is planned and when a contract ends. Only plans name a follow-up. */

const SAME_CLAUSE = '[^，,。；;！!？?\\n]';

const DAY =
  '(?:[\\d年月日号./-]|[明后今]年|大?[明后]天|[下本这]个?(?:周|星期|礼拜)[一二三四五六日天末]?|下个?月|[年月][底末初]|个?[天周月]后)+';
const FROM = '[\\s:：是为在自从到至]*';
/** Matches the dates of contracts: 合同到期日2027年3月31日, 签到年底, 月底合同就到期. */
const OF_CONTRACTS = new RegExp(
  '(?:(?:到期|截止|终止|生效|签约|签订|续约)(?:日期?|时间)|有效期限?|期限|合同期|' +
    `(?:到期|截止|终止|生效)(?=[:：是为在自从到至\\d])|(?:合同|签)(?=[自从到至]))${FROM}${DAY}(?:\\s*[到至~～—]\\s*${DAY})?` +
    `|${DAY}(?:[合同就将会才要都]|左右|前后)*(?:到期|截止|期满)`,
  'g',
);

/** Matches mentions of another day, even of an unspecified one such as 改天. */
const OTHER_DAY =
  '大?[明后][天日早晚]|[下本这]\\s*个?\\s*(?:周|星期|礼拜|月)|周末|月[底末初]|\\d{1,2}月|[\\d一两二三半]+\\s*个?\\s*[天周月]以?后|改天|过几天';

/**
 * Removes contract dates and what has happened. What is said of today is a plan only if its time is still to
 * come.
 */
export function plansIn(text: string, now: Date): string {
  const [year, month, day] = toLocalDateKey(now).split('-').map(Number);
  const date = `(?:${year}[-/年.]0?${month}[-/月.]|0?${month}[/月])0?${day}`;
  const today = `今[天日]|今(?=[早晚])|当天|(?<![\\d.])${date}(?!\\d)[日号]?`;
  const told = new RegExp(`(?:昨天|前天|${today})(?:(?!${OTHER_DAY})${SAME_CLAUSE})*`, 'g');
  const isAhead = (said: string) => !/^[昨前]/.test(said) && (timeIn(said) ?? '') > timeText(now);
  return text.replace(OF_CONTRACTS, ' ').replace(told, (said) => (isAhead(said) ? said : ' '));
}
