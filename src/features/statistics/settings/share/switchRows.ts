import type { ShareSwitch } from '../shareSettings';

export type SwitchRowText = readonly [field: ShareSwitch, label: string, description: string];

/** The switches of the classic text under the names of their groups. */
export const SHARE_SWITCH_ROWS: Record<string, readonly SwitchRowText[]> = {
  基础信息: [
    ['showVisitCount', '拜访总数', '显示统计周期内的拜访次数'],
    ['showDate', '统计日期', '显示统计的时间范围'],
    ['showSummary', '统计摘要', '显示整体统计概览'],
  ],
  客户信息: [
    ['showCustomerName', '客户名称', '显示客户门头名称'],
    ['showContactName', '联系人', '显示联系人姓名'],
    ['showPhone', '联系电话', '显示客户电话'],
    ['showAddress', '客户地址', '显示客户地址'],
    ['showCustomerStatus', '客户状态', '显示客户当前状态'],
  ],
  拜访详情: [
    ['showVisitType', '拜访类型', '显示实地/电话/微信拜访'],
    ['showVisitContent', '拜访内容', '显示跟进记录详情'],
    ['showVisitTime', '拜访时间', '显示具体拜访时间'],
    ['showNotes', '备注信息', '显示客户备注'],
    ['showPhotos', '现场照片', '显示拜访时拍摄的照片'],
  ],
  商务信息: [
    ['showContractInfo', '合同信息', '显示合同进度、价格、到期日'],
    ['showCompetitorInfo', '竞争对手', '显示竞品名称和价格'],
    ['showPricingInfo', '定价信息', '显示峰平谷分时电价'],
  ],
  汇总统计: [
    ['showStatusSummary', '状态汇总', '显示各状态客户数量'],
    ['showVisitTypeSummary', '类型汇总', '显示各拜访类型数量'],
  ],
  标签前缀: [
    ['showStatusLabel', '显示"状态"文字', '关闭后只输出状态值，不显示"状态"前缀'],
    ['showVisitLabel', '显示"拜访"文字', '关闭后只输出拜访值，不显示"拜访"前缀'],
    ['showContentLabel', '显示"内容"文字', '关闭后只输出内容值，不显示"内容"前缀'],
  ],
  页脚设置: [['showFooter', '显示页脚', '在分享文本底部显示品牌信息']],
};

export const COMPACT_SWITCH_ROWS: readonly SwitchRowText[] = [
  [
    'showBlankLine',
    '是否显示空一行',
    '开启后，各板块之间（如「一」和「二」、「二」和「三」）自动空一行，方便微信阅读',
  ],
  [
    'compactShowTotalVisit',
    '今日总拜访客户',
    '简约模式下是否显示「今日总拜访客户」一行（仅在有成功签约时生效）',
  ],
  ['compactShowRemark', '备注', '简约模式下，每条拜访是否显示「备注」内容'],
  [
    'compactShowSigningWhenZero',
    '成功签约（无数据时）',
    '简约模式下，当日无成功签约时是否仍显示「今日成功签约：0家」（默认开；关闭则无签约时整块隐藏）',
  ],
];

export const COMPACT_NOTE = [
  '开启简约模式后，点击「分享统计」按钮时将自动生成：',
  '· 今日总拜访客户（顶部）：今日拜访明细 + 今日成功签约 合计家数',
  '· 一、今日拜访明细：自动获取当天已拜访（未签约）客户，逐条带备注',
  '· 二、今日成功签约：自动获取当天已签约客户（无签约时显示 0 家，可在设置中关闭隐藏）',
  '· 三、明日工作规划：自动获取明天的预约提醒与下次跟进客户',
].join('\n');
