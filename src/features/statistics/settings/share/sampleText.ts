import { dayInFormat, DEFAULT_SHARE_SETTINGS, type ShareSettings, type ShareSwitch } from '../shareSettings';

/** Texts of the preview or of a new template. Each part appears only if its switch is on. */
interface Words {
  day: string;
  visits: readonly string[];
  summary: readonly string[];
  customer: string;
  details: readonly [ShareSwitch, ...lines: string[]][];
}

export const SAMPLE_CUSTOMER = '张三超市';

const sampleOf = ({ dateFormat }: ShareSettings): Words => ({
  day: `今日 ${dayInFormat('2026-03-18', dateFormat)}`,
  visits: ['拜访客户：5个', '实地：3次', '电话：2次'],
  summary: ['待跟进：2个', '已签约：1个', '有意向：1个', '无意向：1个'],
  customer: `1. ${SAMPLE_CUSTOMER}`,
  details: [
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
  ],
});

/** Leaves out contracts, prices and the like, which many customers lack: their labels would have no value. */
const VARIABLES: Words = {
  day: '@统计周期 @统计日期',
  visits: ['拜访客户：@拜访客户数', '实地：@实地拜访数', '电话：@电话拜访数'],
  summary: [
    '待跟进：@待跟进数',
    '已签约：@已签约数',
    '有意向：@有意向数',
    '无意向：@无意向数',
    '竞品签约：@竞品签约数',
    '到期未续约：@到期未续约数',
  ],
  customer: '@序号. @客户名字',
  details: [
    ['showContactName', '联系人：@联系人'],
    ['showPhone', '电话：@电话'],
    ['showAddress', '地址：@地址'],
    ['showCustomerStatus', '状态：@客户状态'],
    ['showVisitType', '拜访类型：@拜访类型'],
    ['showVisitContent', '拜访内容：@拜访内容'],
    ['showNotes', '备注：@备注'],
  ],
};

function laidOut(settings: ShareSettings, { day, visits, summary, customer, details }: Words): string {
  const when = (field: ShareSwitch, ...lines: readonly string[]) => (settings[field] ? lines : []);
  const indented = details.flatMap((row) => when(...row)).map((line) => `   ${line}`);
  return [
    settings.title || DEFAULT_SHARE_SETTINGS.title,
    ...when('showDate', day),
    '',
    ...when('showVisitCount', ...visits),
    '',
    ...when('showSummary', ...summary, ''),
    '客户拜访详情',
    '',
    ...when('showCustomerName', customer, ...indented, ''),
  ].join('\n');
}

/** Returns the sample text that the preview shows while there is no template. */
export const generatePreviewText = (settings: ShareSettings): string => laidOut(settings, sampleOf(settings));

/**
 * Returns the template that editing starts with. Shared unchanged, it has the same figures and customers as the
 * classic text.
 */
export const startingTemplate = (settings: ShareSettings): string => laidOut(settings, VARIABLES);
