import { parseSmartDate } from './datePhrases';

/**
 * What a chat message tells of the customer's status. A contract that it names counts as signed, unless its clause
 * denies or plans one, or a day or time to come stands before it.
 */

const CLAUSE_ENDS = /[，,。；;！!？?\s]+/;
const TO_COME = '[明后][天日早晚]|[明后]年(?!的?合同)|年后|元旦|春节|下个?(?:周|星期|礼拜|月)|今晚|改天';
/** 等他签, but not 等了两个月终于签了; 价格合适就签约, but not 当场就签约了 */
const UNSIGNED =
  '没|未|不|拒绝|要|准备|打算|计划|争取|可以|愿意|同意|答应|谈(?=[签合])|(?:想|等|考虑)(?!了)|' +
  '[快能](?=签)|[就再](?=签(?:约|合同)(?!了))';
/** 还没签约, 准备签合同, 明天把合同签了, but not 中等学校已签约 */
const NOT_YET = new RegExp(`(?:${UNSIGNED}|${TO_COME})(?:(?!已).){0,8}?(?:签|合作)`);
/** 明天上午10点，去天山酒店 签合同, but not 12月5日签了合同 */
const DUE = new RegExp(
  `(?:${TO_COME}|(?<!上)周[一二三四五六日末]|[月年]底|[\\d一二两三四五六七八九十][点日号](?![院楼]))(?:(?![已昨刚])[^。；;！!？?])*?签(?:约|合同)(?![了成])`,
  'g',
);
/** 12月1日签约 tells of a signature once that day is past. */
const SIGNING_DAY = /(?:\d{4}年)?\d+月\d+[日号](?=签)/g;
const SIGNED =
  /签(?:约|合同|成功|下来了|[订了好完的])(?!价|意向|的?时|前|日期|资料|流程|需?要)|[已刚]续?签(?!收)/;
/** The contract that there is: 去年签的合同, but not 按去年的价格续签了, 老合同到期续签了 */
const FORMER =
  /(?<![按照跟和比])(?:[去前]年|以前|之前|原[来先]|上次|当时|[老旧]合同)(?:的合同)?[^的价期今又]*签/;
/** The papers of the next: 发了续签合同, but not 今天续签合同了, 续签合同签好了，寄给他 */
const PAPERS = /(?:[发寄送带拿看印][了着好]?续签合同|续签的|续签(?=合同.*[发寄送带拿给在等]))(?!.*签)/;
const COMPETITOR =
  /竞品|(?:其他|其它|别的|另一)(?:售电|公司|家)|别家|(?<!我们)售电(?:公司)?签|[跟和与](?:国网|国家电网|供电.*签)/;
/** 别家的客户, but not 这家客户在等别家报价 */
const OF_COMPETITOR = /签|合作|合同|在用|用的|(?:竞品|别家|公司)的?老?客户/;

/** 签不签, 有没有兴趣, 不是不想签 */
const OPEN = /(.)[不没]\1|不是不/g;
const REFUSAL =
  /(?<!没有?)拒绝|[没无不](?:有|是|很|太|大|什么|怎么|特别|合作|签约)*(?:意向|意愿|感?兴趣)|不(?:是|很|太|大|再|想|特别|打算|愿意)*(?:愿意|考虑|同意|需要|合作|签)/g;

/** Of a customer who `hasContract` already, only another signature counts. */
export function statusIn(message: string, now: Date, hasContract = false): string | undefined {
  const clauses = message
    .replace(SIGNING_DAY, (day) => (parseSmartDate(day, now) ? day : ' '))
    .replace(DUE, ' ')
    .split(CLAUSE_ENDS);
  const contracts = clauses.filter((clause) => !NOT_YET.test(clause));
  if (contracts.some((clause) => COMPETITOR.test(clause) && OF_COMPETITOR.test(clause))) return '竞品已签约';
  const isNew = (clause: string) => !hasContract || !(FORMER.test(clause) || PAPERS.test(clause));
  if (contracts.some((clause) => SIGNED.test(clause) && isNew(clause))) return '我方已签约';

  const said = message.replace(OPEN, ' ');
  const wishes = said.replace(REFUSAL, ' ');
  if (/有(?:合作|签约)?意向|有兴趣|感兴趣|愿意|(?<!没有?|以后再?)考虑/.test(wishes)) return '有意向';
  if (wishes !== said) return '无意向';
  return /待跟进|[后持]续跟进/.test(message) ? '待跟进' : undefined;
}
