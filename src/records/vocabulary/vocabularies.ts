import { lookUp, trimmedText } from '@/records/base/fields';
import type { IconName } from '@/ui/basics/Icon';

/**
 * The fixed terms for customers, visits and leads. Records store the Chinese text itself. Imports and typed
 * texts contain others, so every lookup accepts any text, and lists display it unchanged.
 */
interface Option {
  label: string;
  /** What the record stores. */
  value: string;
  icon: IconName;
}

interface ColoredOption extends Option {
  /** The dot in pickers. */
  color: string;
}

/** A text of the vocabulary that may be missing in the record. */
type Word = string | null | undefined;

const option = (value: string, icon: IconName, label = value): Option => ({ label, value, icon });
const colored = (value: string, icon: IconName, color: string): ColoredOption => ({
  ...option(value, icon),
  color,
});
const valuesOf = (options: readonly Option[]): string[] => options.map(({ value }) => value);
const words = (text: string): string[] => text.trim().split(/\s+/);

// Customers

/** Statuses of customers who have signed with us or with another retailer. */
export const SIGNED_WITH_US = '我方已签约';
export const SIGNED_ELSEWHERE = '竞品已签约';

/** Texts for a contract with us, including those in older records. */
export const SIGNED_WORDS: readonly string[] = [SIGNED_WITH_US, 'signed', '已签约', '已成交'];

export const STATUS_OPTIONS: readonly Option[] = [
  option('待跟进', 'clock'),
  option('已拒绝', 'ban'),
  option('联系不上', 'phone-slash'),
  option('已签约其他售电公司', 'building'),
  option('客户暂无意向', 'thumbs-down'),
  option('已报价待回复', 'comment-dots'),
  option('需要二次拜访', 'rotate'),
  option('有意向', 'thumbs-up'),
  option(SIGNED_WITH_US, 'handshake'),
  option(SIGNED_ELSEWHERE, 'building'),
  option('无意向', 'thumbs-down'),
  option('到期未续约', 'calendar-xmark'),
  option('已入室', 'door-open'),
];

/** Options in the customer form. Drafts have the status "暂存", or "draft" in older data. */
export const FORMAL_CUSTOMER_STATUS_OPTIONS: readonly ColoredOption[] = [
  colored('待跟进', 'clock', '#2563eb'),
  colored('有意向', 'thumbs-up', '#059669'),
  colored(SIGNED_WITH_US, 'handshake', '#10b981'),
  colored(SIGNED_ELSEWHERE, 'building', '#cf1322'),
  colored('无意向', 'thumbs-down', '#dc2626'),
  colored('到期未续约', 'calendar-xmark', '#8b5cf6'),
];

/** Offered to features; none reads it. */
export const ALL_CUSTOMER_STATUS_VALUES: readonly string[] = [
  ...valuesOf(STATUS_OPTIONS),
  '跟进中',
  '已成交',
  '已签约',
];

/** Statuses of customers with a next follow-up. */
export const FOLLOW_UP_SCHEDULE_STATUSES: readonly string[] = ['待跟进', '有意向', '到期未续约'];

export const shouldShowFollowUpSchedule = (status: Word): boolean =>
  FOLLOW_UP_SCHEDULE_STATUSES.includes(trimmedText(status));

export const BUSINESS_TYPE_OPTIONS: readonly Option[] = [
  option('工厂', 'industry'),
  option('物业', 'building-columns'),
  option('酒店', 'hotel'),
  option('机关单位', 'landmark'),
  option('餐厅', 'utensils'),
  option('店铺', 'store'),
  option('医疗机构', 'hospital'),
  option('教育单位', 'graduation-cap'),
  option('商贸企业', 'briefcase'),
  option('充电桩', 'bolt'),
];

/** The phone number of the legal representative is optional when these sign. */
export const PHONE_OPTIONAL_BUSINESS_TYPES: readonly string[] = ['机关单位', '医疗机构'];

export const isPhoneRequiredForBusinessType = (businessType: Word): boolean =>
  !PHONE_OPTIONAL_BUSINESS_TYPES.includes(businessType ?? '');

export const VISIT_TYPE_OPTIONS: readonly Option[] = [
  option('实地拜访', 'person-walking'),
  option('电话拜访', 'phone'),
];

/** A mainland mobile number. */
export const CN_MOBILE_RE = /^1[3-9]\d{9}$/;

// Contracts

export const RENEWAL_STATUS_OPTIONS: readonly Option[] = [
  option('今年年底要续约', 'clock'),
  option('已完成次年续签', 'circle-check'),
  option('过期未续签', 'triangle-exclamation'),
  option('客户暂不续约', 'circle-pause'),
  option('已和其他公司签约', 'handshake'),
];

/** Renewal statuses whose contracts are still being signed, so that the current step is required. */
export const CONTRACT_PROCESS_REQUIRED_RENEWALS: readonly string[] = ['今年年底要续约', '已完成次年续签'];

/** Offered to features; none reads it. */
export const RENEWAL_STATUS_LEGACY_VALUES: readonly string[] = [
  '过期未续签',
  '客户暂不续约',
  '已和其他公司签约',
];

/** Next year's contract is signed, but the previous retailer hasn't released the customer yet. */
export const CONTRACT_PROCESS_UNBIND_PENDING = '已签次年合同，待解绑原售电公司';

export const CONTRACT_PROCESS_OPTIONS: readonly Option[] = [
  option('仅签合同，未做国网核验', 'file-signature'),
  option('待国网全套核验', 'hourglass-half', '待国网全套核验（短信+法人刷脸）'),
  option('短信认证已完成，待法人刷脸', 'comment-sms'),
  option('法人验证已完成，待法人刷脸', 'id-card'),
  option('全部流程办结', 'circle-check', '全部流程办结（正常交易）'),
  option('资料异常，暂停办理', 'triangle-exclamation'),
  option(CONTRACT_PROCESS_UNBIND_PENDING, 'link-slash'),
];

export const CONTRACT_PROCESS_VALUES: readonly string[] = valuesOf(CONTRACT_PROCESS_OPTIONS);

/**
 * Returns the steps to choose from. The last one is only offered for renewals, or when the record already has
 * it.
 */
export function contractProcessOptionsFor(renewalStatus: Word, contractProcess?: Word): readonly Option[] {
  const offersAll =
    CONTRACT_PROCESS_REQUIRED_RENEWALS.includes(trimmedText(renewalStatus)) ||
    trimmedText(contractProcess) === CONTRACT_PROCESS_UNBIND_PENDING;
  return offersAll
    ? CONTRACT_PROCESS_OPTIONS
    : CONTRACT_PROCESS_OPTIONS.filter(({ value }) => value !== CONTRACT_PROCESS_UNBIND_PENDING);
}

const TIME_OF_USE = '峰平谷分时电价';
const ONE_PRICE = '一口价';

/** The spellings of the two pricing modes. */
export const PRICING_MODE_LABEL: Readonly<Record<string, string>> = {
  tou: TIME_OF_USE,
  fixed: ONE_PRICE,
  峰平谷: TIME_OF_USE,
  峰平谷分时电价: TIME_OF_USE,
  分时: TIME_OF_USE,
  分时段: TIME_OF_USE,
  peak_valley: TIME_OF_USE,
  一口价: ONE_PRICE,
  固定价: ONE_PRICE,
};

export function pricingModeLabel(mode: Word): string {
  const text = trimmedText(mode);
  return lookUp(PRICING_MODE_LABEL, text) ?? text;
}

/** Returns the stored value: "fixed", "tou", or the text itself when it is neither. */
export function normalizePricingMode(mode: Word): string {
  const label = pricingModeLabel(mode);
  if (label === ONE_PRICE) return 'fixed';
  return label === TIME_OF_USE ? 'tou' : label;
}

// Leads

/** Whether a lead's business buys on the electricity market. */
export const ENTRY_STATUS_OPTIONS: readonly Option[] = [
  option('未入市', 'circle'),
  option('已入市', 'circle-check'),
  option('未续约合同', 'calendar-xmark'),
];

/** Offered to features; none reads it. */
export const LEAD_ENTRY_STATUS_OPTIONS = ENTRY_STATUS_OPTIONS;
export const LEAD_ENTRY_STATUSES: readonly string[] = valuesOf(ENTRY_STATUS_OPTIONS);

/** The two texts with "1.1倍价格" are spellings of one state. Offered to features; none reads it. */
export const ENTRY_STATUS_VALUES: readonly string[] = [
  '未入市',
  '已入市',
  '已和其他售电公司签约',
  '1.1倍价格执行',
  '1.1倍价格就行',
  '未续约合同',
];

export const LEAD_CUSTOMER_STATUS_OPTIONS: readonly Option[] = [
  option('待跟进', 'clock'),
  option('有意向', 'thumbs-up'),
  option('无意向', 'thumbs-down'),
];

export const LEAD_CUSTOMER_STATUSES: readonly string[] = valuesOf(LEAD_CUSTOMER_STATUS_OPTIONS);

/** The tag library starts with these. */
export const FOLLOW_UP_TAGS: readonly string[] = ['高价客户', '重点跟进', '已报价', '已拒绝'];

/** Lead statuses that older data kept among the tags. */
export const LEGACY_TAG_AS_STATUS: readonly string[] = ['有意向', '无意向', '待跟进'];

// Electricity, trades and places

/** Monthly usage; `usage.ts` says which figure belongs where. */
export const ELECTRICITY_USAGE_OPTIONS: readonly string[] = [
  '1万度以下',
  '1-2万度电',
  '3-5万度电',
  '6-10万度电',
  '11-15万度电',
  '16-20万度电',
  '20-30万度电',
  '30-80万度电',
  '90-120万度电',
  '120万度电以上',
];

/** The first one filters nothing. Offered to features; none reads it. */
export const ELECTRICITY_USAGE_FILTER_OPTIONS: readonly string[] = ['全部电量', ...ELECTRICITY_USAGE_OPTIONS];

export const PRESET_INDUSTRY_TYPES: readonly string[] = words(`
  制造业 纺织服装 棉纺加工 食品加工 农产品加工 果品加工 乳制品加工 酒类酿造 冷库仓储 建材
  水泥制品 砂石料场 砖瓦石材 化工 橡胶塑料 造纸印刷 包装材料 冶金冶炼 机械制造 木材家具
  电子电器 汽车服务 采矿业 石油天然气 电力生产 热力供应 燃气供应 水的生产与供应 污水处理 新能源（光伏/风电）
  储能与充电站 数据中心 通信服务 建筑施工 房地产开发 物业管理 交通运输 仓储物流 批发零售 商场超市
  商业综合体 住宿餐饮 加油站 医院诊所 教育学校 政府机关 农林牧渔 养殖业 种植业 其他
`);

/** The first one filters nothing. Offered to features; none reads it. */
export const INDUSTRY_TYPE_FILTER_OPTIONS: readonly string[] = ['全部行业', ...PRESET_INDUSTRY_TYPES];

/** Offered to features; none reads it. */
export const ROUTE_OPTIONS: readonly Option[] = words(`
  喀什市 疏勒县 疏附县 伽师县 巴楚县 莎车县 泽普县 叶城县 麦盖提县 岳普湖县 塔什库尔干县
  和田市 和田县 墨玉县 皮山县 洛浦县 策勒县 于田县 民丰县
  阿图什市 阿克陶县 阿合奇县 乌恰县
  阿克苏市 温宿县 库车市 沙雅县 新和县 拜城县 乌什县 阿瓦提县 柯坪县
  库尔勒市 轮台县 尉犁县 若羌县 且末县 焉耆县 和静县 和硕县 博湖县
  伊宁市 奎屯市 霍尔果斯市 伊宁县 霍城县 巩留县 新源县 昭苏县 特克斯县 尼勒克县 察布查尔县
  塔城市 博乐市 乌苏市 额敏县 沙湾市 托里县 裕民县 和布克赛尔县 精河县 温泉县
  阿勒泰市 布尔津县 富蕴县 福海县 哈巴河县 青河县 吉木乃县
  昌吉市 阜康市 呼图壁县 玛纳斯县 奇台县 吉木萨尔县 木垒县
  乌鲁木齐市 乌鲁木齐县 吐鲁番市 鄯善县 托克逊县 哈密市 巴里坤县 伊吾县 八轴
`).map((place) => option(place, 'location-dot'));
