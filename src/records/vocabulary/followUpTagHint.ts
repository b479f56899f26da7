import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';

/** From this usage (kWh), a lead deserves attention whatever its notes say. */
const IMPORTANT_KWH = 1_000_000;

/** Words in a lead's notes, with the tag that they suggest. The first match applies. */
const RULES = [
  { words: /拒绝|不合作|不需要|没兴趣|不感兴趣|已签别家|不要|已和其他售电/, tag: '已拒绝' },
  { words: /联系不上|关机|停机|空号|无人接|未接通|打不通/, tag: '联系不上' },
  { words: /已签|已成交|合同已签|我方已签约/, tag: '已签约' },
  { words: /待报价|还没报价|未报价|需要报价|要报价/, tag: '待报价' },
  { words: /已报价|报过价|已发价|报价已发/, tag: '已报价' },
  { words: /微信|加微|已加/, tag: '已加微信' },
  { words: /二次拜访|再次拜访|下次上门|再去一趟|需要再访/, tag: '需二次拜访' },
];

/**
 * Returns a follow-up tag that fits the lead's notes; an empty string when none does. Offered to features;
 * none calls it.
 */
export function inferFollowUpTag(
  lead: Pick<Partial<Lead>, 'followup_notes' | 'last_note' | 'electricity_usage'> | null | undefined,
): string {
  if (!lead) return '';
  const notes = [lead.followup_notes, lead.last_note].filter(Boolean).join(' ');
  const rule = RULES.find(({ words }) => words.test(notes));
  if (rule) return rule.tag;
  const usage = Number(trimmedText(lead.electricity_usage).replace(/[^\d.]/g, ''));
  return usage >= IMPORTANT_KWH ? '重点跟进' : '';
}
