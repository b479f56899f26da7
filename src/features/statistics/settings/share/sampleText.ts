import { dayInFormat, DEFAULT_SHARE_SETTINGS, type ShareSettings, type ShareSwitch } from '../shareSettings';

const DETAILS: readonly [ShareSwitch, ...lines: string[]][] = [
  ['showContactName', '联系人：李老板'],
  ['showPhone', '电话：138****8888'],
  ['showAddress', '地址：XX路XX号'],
  ['showCustomerStatus', '状态：已签约'],
  ['showVisitType', '拜访类型：实地拜访'],
  ['showVisitTime', '拜访时间：10:30'],
  ['showVisitContent', '拜访内容：签订年度合同'],
  ['showNotes', '备注：客户对价格敏感，需要跟进'],
  ['showContractInfo', '合同进度：已签约', '合同价格：0.65元/度'],
  ['showCompetitorInfo', '竞争对手：XX电力', '竞品价格：0.68元/度'],
  ['showPricingInfo', '峰时：0.85元  平时：0.65元  谷时：0.45元'],
  ['showPhotos', '现场照片：[照片1] [照片2]'],
];

/** What the preview shows while there is no template. */
export function generatePreviewText(settings: ShareSettings): string {
  const when = (field: ShareSwitch, ...lines: string[]) => (settings[field] ? lines : []);
  const details = DETAILS.flatMap((row) => when(...row)).map((line) => `   ${line}`);
  return [
    settings.title || DEFAULT_SHARE_SETTINGS.title,
    ...when('showDate', `今日 ${dayInFormat('2026-03-18', settings.dateFormat)}`),
    '',
    ...when('showVisitCount', '拜访客户：5个', '实地：3次', '电话：2次'),
    '',
    ...when('showSummary', '待跟进：2个', '已签约：1个', '有意向：1个', '无意向：1个', ''),
    '客户拜访详情',
    '',
    ...when('showCustomerName', '1. 张三超市', ...details, ''),
  ].join('\n');
}
