import { SIGNED_ELSEWHERE, SIGNED_WITH_US } from '@/records/vocabulary/vocabularies';

import type { CustomerForm } from '../customerFormState';
import { parseSmartDate } from './datePhrases';

/**
 * What a chat message tells of the customer's status. A contract that it names counts as signed, unless its clause
 * denies, plans or asks about one, or a day or time to come stands before it.
 */

const CLAUSE_ENDS = /[，,。；;！!？?\s]+/;
const TO_COME = '[明后][天日早晚]|[明后]年(?!的?合同)|年后|元旦|春节|下个?(?:周|星期|礼拜|月)|今晚|改天';
/** 等他签, 别家找他签, but not 等了两个月终于签了; 价格合适就签约, but not 当场就签约了 */
const UNSIGNED =
  '没|未|不|如果|拒绝|要|准备|打算|计划|争取|可以|愿意|同意|答应|谈(?=[签合])|找他|(?:想|等|考虑)(?!了)|' +
  '[快能](?=签)|[就再](?=签(?:约|合同)(?!了))';
/** 合同签了吗, 签约：否, 签了没有 */
const ASKED = '签.*(?:吗|否|没有?)$';
/** 去年签的合同到期了, but not 老合同到期续签了 */
const ENDED = '签.*(?:已经?[到过]期|[到过]期[了没未还])';
/** 还没签约, 准备签合同, 明天把合同签了, but not 中等学校已签约 */
const NOT_YET = new RegExp(`(?:${UNSIGNED}|${TO_COME})(?:(?!已).){0,8}?(?:签|合作)|${ASKED}|${ENDED}`);
/** 明天上午10点，去天山酒店 签合同, but not 12月5日签了合同 */
const DUE = new RegExp(
  `(?:${TO_COME}|(?<!上)周[一二三四五六日末]|[月年]底|[\\d一二两三四五六七八九十][点日号](?![院楼]))(?:(?![已昨刚])[^。；;！!？?])*?签(?:约|合同)(?![了成])`,
  'g',
);
/** 12月1日签约 tells of a signature once that day is past. */
const SIGNING_DAY = /(?:\d{4}年)?\d+月\d+[日号](?=签)/g;
const SIGNED =
  /签(?:约|合同|成功|下来了|[订了好完的])(?!价|意向|的?时|前|日期|资料|流程|需?要)|[已刚]续?签(?!收)/;
/** 今天签了, 明年的合同签好了, but not 签了三年, 今天说降价就签了, 昨天看了去年签好的合同 */
const SIGNED_NOW =
  /(?:[今昨]天|刚|终于|总算|重新|新合同|明年的?合同)[^年次前说]*签(?:约|合同)?(?:[了好完]|成功|下来)|签约成功/;
/** Also 已续签, 又签了一年, 状态：已签约, but not 续签的事, 发了续签合同 */
const SIGNED_AGAIN = new RegExp(
  `${SIGNED_NOW.source}|已经?续[签约]|续[签约](?:合同)?(?:[了好完]|成功)|又签了|(?:^|[:：])已签约$`,
);
const COMPETITOR =
  /竞品|(?:其他|其它|别的|另一)(?:售电|公司|家)|别家|(?<!我们)售电(?:公司)?签|[跟和与被](?:别人(?!一)|国网|国家电网|供电.*签)/;
/** 别家的客户, but not 这家客户在等别家报价 */
const OF_COMPETITOR = /签|合作|合同|在用|用的|(?:竞品|别家|公司)的?老?客户/;

/** 签不签, 有没有兴趣, 不是不想签 */
const OPEN = /(.)[不没]\1|不是不/g;
const REFUSAL =
  /(?<!没有?)拒绝|[没无不](?:有|是|很|太|大|什么|怎么|特别|合作|签约)*(?:意向|意愿|感?兴趣)|不(?:是|很|太|大|再|想|特别|打算|愿意)*(?:愿意|考虑|同意|需要|合作|签)/g;

/**
 * The words that sign a contract. Of a customer who has one, or had, 签了三年 tells of that one: only another counts. What a
 * competitor's customer renews is the competitor's.
 */
function signatureOf({ status, contractExpiryDate }: CustomerForm): RegExp {
  if (status === SIGNED_ELSEWHERE) return SIGNED_NOW;
  const hasSigned = status === SIGNED_WITH_US || status === '到期未续约' || contractExpiryDate !== '';
  return hasSigned ? SIGNED_AGAIN : SIGNED;
}

export function statusIn(message: string, form: CustomerForm, now: Date): string | undefined {
  const clauses = message
    .replace(SIGNING_DAY, (day) => (parseSmartDate(day, now) ? day : ' '))
    .replace(DUE, ' ')
    .split(CLAUSE_ENDS);
  const contracts = clauses.filter((clause) => !NOT_YET.test(clause));
  if (contracts.some((clause) => COMPETITOR.test(clause) && OF_COMPETITOR.test(clause)))
    return SIGNED_ELSEWHERE;
  const signature = signatureOf(form);
  if (contracts.some((clause) => signature.test(clause))) return SIGNED_WITH_US;
  // 签了三年，对绿电也感兴趣: pasted a second time, the wish must not take the signature back.
  if (form.status === SIGNED_WITH_US) return undefined;

  const said = message.replace(OPEN, ' ');
  const wishes = said.replace(REFUSAL, ' ');
  if (/有(?:合作|签约)?意向|有兴趣|感兴趣|愿意|(?<!没有?|以后再?)考虑/.test(wishes)) return '有意向';
  if (wishes !== said) return '无意向';
  return /待跟进|[后持]续跟进/.test(message) ? '待跟进' : undefined;
}
