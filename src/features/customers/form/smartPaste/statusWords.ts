/** What a chat message tells of the customer's status; nothing where it only plans or denies a contract. */

const IN_CLAUSE = '[^，,。；;！!？?\\s]';

const REFUSAL =
  /(?:没有?|无|不)(?:太?大?|什么|任何)(?:合作|签约)?(?:意向|兴趣|意愿)|(?<![要是])不(?:再|太|想|肯|会|打算|准备|愿意?)*(?:考虑|感兴趣|愿意?|合作|同意|需要|签约|签合同)|(?<!没有?)拒绝/g;
const SIGNING = '(?:签约|签合同|签|合作)';
/** 还没签约, 准备下周签合同, 没和竞品合作 */
const NO_CONTRACT = new RegExp(
  '(?:没(?!问题)|未|不(?!错)|准备|打算|计划|想|要|等|谈(?=签)|能|再|可以|愿意|考虑|同意|答应|争取|(?<![很爽])快(?=签))' +
    `(?:(?!已)${IN_CLAUSE}){0,8}?${SIGNING}`,
  'g',
);

const WEEK = '(?:周|星期|礼拜)';
const PAST = `已|刚(?!好)|昨[天日晚]|前天|上个?(?:${WEEK}|月)|去年|成功|[当现]场|恭喜`;
const TO_COME =
  `[明后][天日早晚年]|下(?:次|个?(?:${WEEK}|月))|(?<!上个?|[本这])${WEEK}[一二三四五六日天末]|` +
  '[月年][底前]|今晚|改天|[天月年节旦]后|(?<![大合签])约';
/** 明天上午10点去天山酒店签合同, but not 明天送发票 已签约 */
const PLANNED = new RegExp(`(?:${TO_COME})(?:(?!${PAST})[^，,。；;！!？?])*?${SIGNING}`, 'g');
/** 4点, 30号, but not 人民路28号 */
const CLOCK_OR_DAY = '\\d点|(?<![\\d路街道巷弄区村])(?:[12]?\\d|3[01])[日号]';
/** 明天上午，去天山酒店签合同. 今天下午4点签合同, but not 今天上午10点签了合同 */
const DUE = new RegExp(
  `(?:${TO_COME}|${CLOCK_OR_DAY})(?:(?!${PAST})[^。；;！!？?])*?签(?:约|合同)(?![了好完的成])`,
  'g',
);
const SIGNED = new RegExp(
  '签(?:约(?!价|意向|时间|日期)|合同)|签订?(?:[了好完的]|成功|下来)(?!意向)|' +
    `(?:${PAST})${IN_CLAUSE}*(?<!标)签(?!约?(?:价|意向)|[收名])`,
);

const COMPETITOR = '(?:竞品|(?:其他|其它|别的|另一?)(?:售电|公司|家)|别家)';
/** Whoever has signed nowhere gets the electricity from there, too. */
const GRID = '(?:国网|国家电网|供电公司|供电局)';
const WITH_COMPETITOR = new RegExp(
  `${COMPETITOR}${IN_CLAUSE}*(?:签|合作|合同|客户|供电)|(?:签|合作|用的|在用)${IN_CLAUSE}*${COMPETITOR}|` +
    `[跟和与]${GRID}${IN_CLAUSE}{0,4}签`,
);

export function statusIn(message: string): string | undefined {
  const wishes = message.replace(REFUSAL, ' ');
  const contracts = wishes.replace(NO_CONTRACT, ' ').replace(PLANNED, ' ').replace(DUE, ' ');
  if (WITH_COMPETITOR.test(contracts)) return '竞品已签约';
  if (SIGNED.test(contracts)) return '我方已签约';
  if (/有(?:合作|签约)?意向|感兴趣|有兴趣/.test(wishes)) return '有意向';
  if (wishes !== message) return '无意向';
  if (/愿意|(?<!没有?|以后再?)考虑/.test(wishes)) return '有意向';
  return /待跟进|[后持]续跟进/.test(message) ? '待跟进' : undefined;
}
