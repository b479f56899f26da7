import type { Figures } from '../counting/figures';
import { getPeriodLabel, rangeText, type VisitSpan } from '../counting/periods';
import type { StatusKey, StatusStats } from '../counting/statusStats';
import type { CustomerVisitGroup, VisitList } from '../counting/visitRows';
import { dayInFormat, type ShareSettings } from '../settings/shareSettings';
import { labelled, type Line, textOfLines } from './lines';

export const getDateRangeText = (span: VisitSpan, dateFormat: string): string =>
  dateFormat === 'none' ? '' : rangeText(span, (day) => dayInFormat(day, dateFormat));

/** Builds the text that is shared by default. */
export function classicText({ span, groups, totals, spanStats, shareSettings: settings }: Figures): string {
  const period = `${getPeriodLabel(span.period)} ${getDateRangeText(span, settings.dateFormat)}`.trimEnd();
  const blocks = [
    settings.showDate ? [period] : [],
    settings.showVisitCount ? visitCounts({ groups, totals }) : [],
    settings.showSummary ? statusCounts(spanStats) : [],
    groups.length > 0 ? ['客户拜访详情'] : [],
    ...groups.map((group, index) => customerLines(group, index + 1, settings)),
  ];
  const body = blocks.flatMap((lines) => (lines.length > 0 ? ['', ...lines] : []));
  return textOfLines([settings.title, ...body]) + (settings.showFooter ? `\n${settings.footerText}` : '');
}

const visitCounts = ({ groups, totals: { onsiteTotal, phoneTotal, total } }: VisitList): Line[] => [
  `总拜访客户：${groups.length}个`,
  onsiteTotal > 0 && `实地：${onsiteTotal}次`,
  phoneTotal > 0 && `电话：${phoneTotal}次`,
  total === 0 && '暂无拜访记录',
];

const SUMMARY: [StatusKey, string][] = [
  ['pending', '待跟进'],
  ['signed', '我方已签约'],
  ['competitor', '竞品签约'],
  ['expired', '到期未续约'],
  ['interested', '有意向'],
  ['notInterested', '无意向'],
];

const statusCounts = (stats: StatusStats): Line[] =>
  SUMMARY.filter(([key]) => stats[key] > 0).map(([key, label]) => `${label}：${stats[key]}个`);

function customerLines(group: CustomerVisitGroup, number: number, settings: ShareSettings): Line[] {
  const [first] = group.visits;
  const head = [
    `${number}. `,
    settings.showCustomerName && group.shop_sign_name,
    settings.showContactName && labelled(' (', first.contact_name, ')'),
    settings.showPhone && labelled(' ', first.phone),
  ];
  const contract = [
    labelled('合同进度: ', first.contract_process),
    labelled('合同价格: ', first.contract_price, '元/度'),
    labelled('合同到期: ', first.contract_expiry_date),
    labelled('续约状态: ', first.renewal_status),
  ];
  const competitorPrice = labelled(' (', first.competitor_price, '元/度)') || '';
  const details = [
    settings.showCustomerStatus && `状态: ${first.status || '未知'}`,
    settings.showVisitTypeSummary && labelled('拜访: ', visitsInShort(group)),
    settings.showVisitContent && labelled('内容: ', first.content),
    ...(settings.showContractInfo ? contract : []),
    settings.showCompetitorInfo && labelled('竞争对手: ', first.competitor_name, competitorPrice),
    settings.showAddress && labelled('地址：', first.address),
    settings.showNotes && labelled('备注：', first.note),
    settings.showPhotos && first.pictures > 0 && `照片：${first.pictures}张`,
  ];
  return [head.filter(Boolean).join(''), ...details.map((line) => line && `   ${line}`)];
}

function visitsInShort({ visit_count, onsite_count, phone_count }: CustomerVisitGroup): string {
  const counted = (count: number, word: string) =>
    count > 0 && (visit_count === 1 ? `${word}拜访` : `${word}${count}次`);
  return [counted(onsite_count, '实地'), counted(phone_count, '电话')].filter(Boolean).join('，');
}
