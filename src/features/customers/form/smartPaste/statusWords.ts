import { SIGNED_ELSEWHERE, SIGNED_WITH_US } from '@/records/vocabulary/vocabularies';

/**
 * Finds the customer's status in a chat message. A contract counts only if a single clause says that it is
 * signed. The user would notice a mistake before saving, as the form then asks for the contract.
 */

const CLAUSE_ENDS = /[，,。；;！!？?\s]+/;
const SIGNED = /已.{0,2}签|签(?:约|合同|订)?(?:成功|下来了|[了好完](?!意向))/;
/** Matches the clause 签约 in 天山酒店 签约. It is a plan if the message names a coming day. */
const SIGNING = /^签(?:约|合同)$/;
/** Matches signs that nothing is signed yet: 还没签约, 准备签合同, 签了吗. */
const NOT_YET = /[没未不吗想拒]|谈(?!了)|要签|等(?!了)|如果|准备|打算|同意|[明后]天|签收/;
const COMPETITOR = /竞品|别[家人的]|其[他它](?:售电|公司|家)|跟国网|(?<!我们)售电公司/;
/** Matches signs of a contract with a competitor: 别家的客户, but not 别家也在跟这个客户. */
const OF_COMPETITOR = /签|合同|合作|在用|用的|的客户/;

/** Matches questions and double negations, which aren't refusals: 愿不愿意, 有没有兴趣, 不是不考虑. */
const OPEN = /(.)[不没]\1|不是不/g;
const REFUSAL =
  /(?<!没有?)拒绝|[没无不](?:有|是|很|太|大|什么|怎么|特别|合作|签约)*(?:意向|意愿|感?兴趣)|不(?:是|很|太|大|再|想|特别|打算|愿意)*(?:愿意|考虑|同意|需要|合作)/g;

export function statusIn(message: string, isPlanned: boolean): string | undefined {
  const contracts = message.split(CLAUSE_ENDS).filter((clause) => !NOT_YET.test(clause));
  if (contracts.some((clause) => COMPETITOR.test(clause) && OF_COMPETITOR.test(clause)))
    return SIGNED_ELSEWHERE;
  if (contracts.some((clause) => SIGNED.test(clause) || (!isPlanned && SIGNING.test(clause))))
    return SIGNED_WITH_US;

  const said = message.replace(OPEN, ' ');
  const wishes = said.replace(REFUSAL, ' ');
  if (/有(?:合作|签约)?意向|有兴趣|感兴趣|愿意|(?<!没有?|以后再?)考虑/.test(wishes)) return '有意向';
  // 不同意这个价格，下周二再谈 isn't a refusal: a customer without interest has no next follow-up, so the planned one
  // would be lost.
  if (wishes !== said && !isPlanned) return '无意向';
  return /待跟进|[后持]续跟进/.test(message) ? '待跟进' : undefined;
}
