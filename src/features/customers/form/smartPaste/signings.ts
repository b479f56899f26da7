import { timeText } from '@/core/lib/dateText';

import { parseSmartDate } from './datePhrases';
import { timeIn } from './timeOfDay';

/** Messages tell of contracts that are signed, and of those that are still to be signed. */

const WEEK = '(?:周|星期|礼拜)';
const NEXT = [
  `大?[明后][天日早晚]|下个?(?:${WEEK}|月)|(?<!上个?|[本这]个?)${WEEK}[一二三四五六日天末]|[月年][底末]`,
  `改天|过[几两三\\d]+天|[\\d一两二三几半]个?(?:天|月|${WEEK})以?后|[节年旦]后`,
].join('|');
/** 30号, but not 人民路30号. */
const NUMBERED = '(?<![\\d月路街道巷弄园区村])(?:[12]?\\d|3[01])[日号](?!楼)';
const PAST = `昨[天日晚]|前[几两]?[天晚]|上个?(?:${WEEK}|月)|去年|已|刚(?!好)`;

const PAST_WORD = new RegExp(PAST);
const DAY_TO_COME = new RegExp(`${NEXT}|${NUMBERED}`);
/** 下个月的合同签了 tells of no day. */
const DAY_OF_SIGNING = new RegExp(`(?:${NEXT})(?!的)`);

/** When what is said of a part of the day is over. */
const PARTS = [
  ['上午|早上|今早', '12:00'],
  ['中午', '14:00'],
  ['下午', '18:00'],
  ['傍晚|晚上|今晚', '24:00'],
] as const;

/** 去天山酒店签合同, 约好签合同, 近期签约 */
const UNDER_WAY =
  /去(?![年了过])|过来|(?<![大合签])约|再(?!次)|待会|稍后|晚点|马上|即将|安排|后续|回头|近期|这[两几]天|[中下]旬|月中|明年/;

/** 签了, 签合同了, 签好, 签的合同. A mere 签合同 may be still to come. */
const DONE = '签(?:约|合同|订)?(?:[了好完的]|成功|下来)';
const IS_DONE = new RegExp(`^${DONE}`);
const SIGNED = `${DONE}|签约(?!价|意向)|签合同|(?<=已经?)签`;

/** The text without the signatures that are still to come. */
export function withoutPlanned(text: string, now: Date): string {
  const time = timeText(now);
  const partsWhere = (isOver: boolean) =>
    PARTS.filter(([, end]) => end <= time === isOver).map(([words]) => words);
  const over = new RegExp(
    `(?:${[PAST, ...partsWhere(true)].join('|')})(?:(?!${NEXT}|${NUMBERED})[^，,])*`,
    'g',
  );
  const today = new RegExp(partsWhere(false).join('|'));

  /** Whether a mere 签合同 behind these words is a plan; `day` is what names its day behind it. */
  const isPlan = (sentence: string, clause: string, day: string) => {
    const [plans, plan] = [sentence.replace(over, ' '), clause.replace(over, ' ')];
    return (
      UNDER_WAY.test(clause) ||
      DAY_TO_COME.test(plans) ||
      today.test(plan) ||
      (timeIn(plan) ?? '') >= time ||
      [plans, day].some((words) => parseSmartDate(words, now))
    );
  };

  return text.replace(new RegExp(`${SIGNED}|签|合作`, 'g'), (signing: string, at: number) => {
    const before = text.slice(0, at);
    const sentence = before.split(/[。；;！!？?\n]/).at(-1)!;
    const clause = sentence.split(/[，,]/).at(-1)!;
    const sincePast = clause.split(PAST_WORD).at(-1)!;
    const [day = ''] = /^(?:日期|时间)[^，。；\n]*/.exec(text.slice(at + signing.length)) ?? [];
    let isPlanned: boolean;
    if (IS_DONE.test(signing)) isPlanned = DAY_OF_SIGNING.test(sincePast);
    else if (sincePast !== clause) isPlanned = DAY_TO_COME.test(sincePast);
    else isPlanned = isPlan(sentence, clause, day);
    return isPlanned ? ' ' : signing;
  });
}

export const isSigned = (text: string): boolean => new RegExp(SIGNED).test(text);
