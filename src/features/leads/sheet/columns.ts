import { amountCell } from '@/core/exchange/spreadsheet';
import { trimmedText } from '@/records/base/fields';
import type { Lead } from '@/records/base/leadTypes';
import { readPositive as usageNum } from '@/records/vocabulary/usage';

import type { LeadPriceMode } from '../rules/leadFields';

/** The one layout of the lead spreadsheet: what the export writes, the template explains and the import reads. */

export const normalizePriceModeClient = (text: unknown): LeadPriceMode =>
  /峰平谷|峰谷|分时|tou|peak_valley/i.test(trimmedText(text)) ? '峰平谷' : '固定价';

const whole = (kwh: number) => (kwh > 0 ? String(Math.round(kwh)) : '');

/** A lead has its figure in one of the two usage columns, so that an import finds its period again. */
const yearlyCell = (lead: Lead) => (lead.usage_period === '年' ? whole(usageNum(lead.usage_raw_kwh)) : '');
const monthlyCell = (lead: Lead) =>
  lead.usage_period === '年'
    ? ''
    : whole(
        usageNum(lead.usage_monthly_kwh) || usageNum(lead.usage_raw_kwh) || usageNum(lead.electricity_usage),
      );

interface Column {
  /** The lead's fields, of which the first that says something is exported; or the rule that makes the cell. */
  from: string | ((lead: Lead) => string);
  isAmount?: true;
  /** Further headers that the import takes for it. */
  aliases: string;
  /** How to fill it in. The template leaves out a column without. */
  help?: string;
  /** What the import calls it, where that is not its header. */
  key?: string;
}

const MAP_POINT = '选填。有则地图可直接打点，留空可按地址解析';
const TIME_OF_USE = '计价方式为「峰平谷」时填写，单位 元/kWh';

/** By header, in their order. Lists are written with blanks between. */
const COLUMNS = {
  客户名称: {
    from: 'customer_name name',
    aliases: '名称 公司名称 企业名称 店招名称 线索名称 name customer_name shop_sign_name',
    help: '必填。门店名 / 客户简称，重复「客户名称 + 联系电话」的行会被自动跳过',
  },
  工商全称: {
    from: 'company_name',
    aliases: '企业全称 公司全称 客户全称 company_name',
    help: '选填。营业执照上的企业全称（与「客户名称」同列并存，互不覆盖）',
  },
  联系人: { from: 'contact_person contact_name', aliases: '联系人员 contact_person contact_name' },
  联系电话: {
    from: 'phone contact_phone',
    aliases: '电话 手机号 手机 phone contact_phone',
    help: '选填。11 位手机号或固话',
  },
  地区: {
    from: 'region',
    aliases: '所属地区 区域 region',
    help: '选填。建议写「地区+县市」，如：喀什地区喀什市',
  },
  详细地址: { from: 'address', aliases: '地址 address', help: '选填。用于地图打点和导航，越详细越好' },
  纬度: { from: 'latitude lat', aliases: 'latitude lat 纬度坐标', help: MAP_POINT },
  经度: { from: 'longitude lng', aliases: 'longitude lng 经度坐标', help: MAP_POINT },
  法人: { from: 'legal_person', aliases: '法人代表 法人姓名 legal_person', help: '选填。法人姓名' },
  备注: {
    from: 'last_note remark followup_notes',
    aliases: '快速备注 跟进备注 备注信息 remark last_note',
    help: '选填。最近一次跟进情况',
  },
  跟进标签: {
    from: 'follow_up_tag',
    aliases: '快速标签 标签 follow_up_tag',
    help: '选填。如：重点跟进、已加微信、已报价、待报价、需二次拜访、联系不上、已拒绝、已签约',
  },
  供电所: { from: 'power_station', aliases: '供电单位 power_station', help: '选填。所属供电所名称' },
  行业类别: {
    from: 'industry_type',
    aliases: '行业 经营类型 所属行业 industry_type industryType',
    help: '选填。如：纺织服装 / 加油站 / 酒店 / 面粉厂，任意行业名称均可，App 可按行业类别筛选',
  },
  拜访方式: { from: 'visit_type', aliases: '拜访类型 visit_type', help: '实地拜访 / 电话拜访 / 微信' },
  客户状态: {
    from: 'customer_status',
    aliases: '线索客户状态 customer_status',
    help: '待跟进 / 有意向 / 无意向，留空默认「待跟进」',
  },
  入市状态: {
    from: 'entry_status market_status',
    aliases: '入市 是否入市 市场状态 entry_status market_status',
    help: '未入市 / 已入市 / 未续约合同，留空默认「未入市」',
  },
  电表户号: { from: 'meter_number', aliases: '电表号 用电户号 meter_number', help: '选填。国网电表户号' },
  '月电量(度)': {
    from: monthlyCell,
    isAmount: true,
    key: 'usage_monthly_kwh',
    aliases: '用电量 月电量 月用电量 月度电量 月电量度 月电量（度） electricity_usage',
    help: '选填。每月用电量，单位 kWh（度），只填数字；与「年电量(度)」二选一，两列都填以月电量为准',
  },
  '年电量(度)': {
    from: yearlyCell,
    isAmount: true,
    key: 'usage_yearly_kwh',
    aliases: '年用电量 年电量 全年用电量 年度电量 年电量度 年电量（度）',
    help: '选填。全年用电量，单位 kWh（度），系统自动 ÷12 折算成月均；与「月电量(度)」二选一',
  },
  计价方式: {
    from: (lead) => normalizePriceModeClient(lead.price_mode),
    aliases: '定价方式 定价模式 价格模式 签约价格模式 price_mode pricing_mode',
    help: '固定价 / 峰平谷，二选一（也认「一口价 / 峰平谷分时电价 / fixed / tou」）',
  },
  固定价: {
    from: 'fixed_price',
    isAmount: true,
    aliases: '固定电价 合同价格 一口价 fixed_price',
    help: '计价方式为「固定价（一口价）」时填写，单位 元/kWh',
  },
  峰价: { from: 'peak_price', isAmount: true, aliases: 'peak_price', help: TIME_OF_USE },
  平价: { from: 'flat_price', isAmount: true, aliases: 'flat_price', help: TIME_OF_USE },
  谷价: { from: 'valley_price', isAmount: true, aliases: 'valley_price', help: TIME_OF_USE },
  来源: { from: 'source', aliases: '数据来源 source', help: '选填。数据来源，如：导入 / 地推 / 转介绍' },
  '用户名(选填)': {
    from: 'owner_name created_by',
    aliases: '用户名 用户名（选填） 归属人 归属用户名 负责人 业务员 录入人 owner_name created_by',
    help: '选填。归属业务员的用户名（遇重名该行会被跳过并提示）',
  },
  '用户ID(选填)': {
    from: 'owner_user_id',
    aliases: '用户ID 用户ID（选填） userID 归属用户ID ownerid owner_user_id',
    help: '选填。归属业务员的用户 ID，最精确（App「我的 → 账号」可复制）',
  },
} satisfies Record<string, Column>;

export type Header = keyof typeof COLUMNS;

export const HEADERS = Object.keys(COLUMNS) as Header[];

export const columnOf = (header: Header): Column => COLUMNS[header];

export const keyOf = (header: Header): string => columnOf(header).key ?? header;

const KEYS = new Map(
  HEADERS.flatMap((header) =>
    [header, ...columnOf(header).aliases.split(' ')].map((text) => [text, keyOf(header)]),
  ),
);

/** A header that the layout does not know is its own key. */
export function normalizeHeader(header: string): string {
  const text = header.replace(/\s/g, '');
  return KEYS.get(text) ?? text;
}

export function exportCell(lead: Lead, header: Header): string | number {
  const { from, isAmount } = columnOf(header);
  const texts =
    typeof from === 'function' ? [from(lead)] : from.split(' ').map((field) => trimmedText(lead[field]));
  const text = texts.find(Boolean) ?? '';
  return isAmount ? amountCell(text) : text;
}
