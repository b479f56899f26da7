/**
 * All fields of a telephone lead, by the app's names. The lead's type, the phone's table, the conversion from
 * the backend and the spreadsheet's import and export are derived from this table. Start here to add a field;
 * `docs/architecture.md` lists the remaining steps.
 *
 * The order is that of the spreadsheet.
 */
type LeadField = Field & ({ title: string } | { column?: { heading: string } });

interface Field {
  /** The backend's name. It is read first, then the app's name. */
  net: string;
  /** Names used by older records, read last. */
  older?: readonly string[];
  /** Text by default. A "figure" may be a number or the text that was typed, and 0 is a value. */
  kind?: 'figure' | 'amount' | 'position';
  /** Value used when the backend sends none. By default '', or null for an amount. */
  otherwise?: string | null;
  /** The phone's table has no column for this field. */
  isOnlyOnBackend?: true;
  /** The label shown to users. */
  title?: string;
  column?: SheetColumn;
}

interface SheetColumn {
  /** The field's title by default. */
  heading?: string;
  /** Other headings that the import accepts, separated by spaces. */
  aliases: string;
  /** Instructions for filling in the column. The template omits columns without them. */
  help?: string;
}

const MAP_POINT = '选填。有则地图可直接打点，留空可按地址解析';
const TIME_OF_USE = '计价方式为「峰平谷」时填写，单位 元/kWh';

const LEAD_FIELDS = {
  /** The name shown, always equal to `name`. */
  customer_name: {
    net: 'shopSignName',
    column: {
      heading: '客户名称',
      aliases: '名称 公司名称 企业名称 店招名称 线索名称 name customer_name shop_sign_name',
      help: '必填。门店名 / 客户简称，重复「客户名称 + 联系电话」的行会被自动跳过',
    },
  },
  name: { net: 'shopSignName', older: ['customer_name'], title: '客户名称' },
  /** The company's registered name. */
  company_name: {
    net: 'customerName',
    isOnlyOnBackend: true,
    title: '工商全称',
    column: {
      aliases: '企业全称 公司全称 客户全称 company_name',
      help: '选填。营业执照上的企业全称（与「客户名称」同列并存，互不覆盖）',
    },
  },
  contact_person: {
    net: 'contactName',
    title: '联系人',
    column: { aliases: '联系人员 contact_person contact_name' },
  },
  phone: {
    net: 'contactPhone',
    title: '联系电话',
    column: { aliases: '电话 手机号 手机 phone contact_phone', help: '选填。11 位手机号或固话' },
  },
  region: {
    net: 'region',
    title: '地区',
    column: { aliases: '所属地区 区域 region', help: '选填。建议写「地区+县市」，如：喀什地区喀什市' },
  },
  address: {
    net: 'address',
    title: '地址',
    column: { heading: '详细地址', aliases: '地址 address', help: '选填。用于地图打点和导航，越详细越好' },
  },
  latitude: {
    net: 'lat',
    kind: 'position',
    title: '位置',
    column: { heading: '纬度', aliases: 'latitude lat 纬度坐标', help: MAP_POINT },
  },
  longitude: {
    net: 'lng',
    kind: 'position',
    title: '位置',
    column: { heading: '经度', aliases: 'longitude lng 经度坐标', help: MAP_POINT },
  },
  legal_person: {
    net: 'legalPerson',
    title: '法人',
    column: { aliases: '法人代表 法人姓名 legal_person', help: '选填。法人姓名' },
  },
  last_note: {
    net: 'lastNote',
    older: ['remark'],
    title: '备注',
    column: { aliases: '快速备注 跟进备注 备注信息 remark last_note', help: '选填。最近一次跟进情况' },
  },
  /** JSON list of tags. Older rows contain words with separators instead. */
  follow_up_tag: {
    net: 'followUpTag',
    title: '跟进标签',
    column: {
      aliases: '快速标签 标签 follow_up_tag',
      help: '选填。如：重点跟进、已加微信、已报价、待报价、需二次拜访、联系不上、已拒绝、已签约',
    },
  },
  power_station: {
    net: 'powerStation',
    title: '供电所',
    column: { aliases: '供电单位 power_station', help: '选填。所属供电所名称' },
  },
  industry_type: {
    net: 'industryType',
    title: '行业类别',
    column: {
      aliases: '行业 经营类型 所属行业 industry_type industryType',
      help: '选填。如：纺织服装 / 加油站 / 酒店 / 面粉厂，任意行业名称均可，App 可按行业类别筛选',
    },
  },
  visit_type: {
    net: 'visitType',
    otherwise: null,
    column: { heading: '拜访方式', aliases: '拜访类型 visit_type', help: '实地拜访 / 电话拜访 / 微信' },
  },
  customer_status: {
    net: 'customerStatus',
    otherwise: '待跟进',
    title: '客户状态',
    column: {
      aliases: '线索客户状态 customer_status',
      help: '待跟进 / 有意向 / 无意向，留空默认「待跟进」',
    },
  },
  /** Always equal to `market_status`. */
  entry_status: {
    net: 'entryStatus',
    older: ['marketStatus', 'market_status'],
    otherwise: '未入市',
    title: '入市状态',
    column: {
      aliases: '入市 是否入市 市场状态 entry_status market_status',
      help: '未入市 / 已入市 / 未续约合同，留空默认「未入市」',
    },
  },
  market_status: { net: 'marketStatus', otherwise: '未入市' },
  meter_number: {
    net: 'meterNumber',
    title: '电表户号',
    column: { aliases: '电表号 用电户号 meter_number', help: '选填。国网电表户号' },
  },
  usage_monthly_kwh: {
    net: 'usageMonthlyKwh',
    kind: 'amount',
    title: '月电量(度)',
    column: {
      aliases: '用电量 月电量 月用电量 月度电量 月电量度 月电量（度） electricity_usage',
      help: '选填。每月用电量，单位 kWh（度），只填数字；与「年电量(度)」二选一，两列都填以月电量为准',
    },
  },
  /** Usage in kWh over `usage_period`. */
  usage_raw_kwh: {
    net: 'usageRawKwh',
    kind: 'amount',
    column: {
      heading: '年电量(度)',
      aliases: '年用电量 年电量 全年用电量 年度电量 年电量度 年电量（度）',
      help: '选填。全年用电量，单位 kWh（度），系统自动 ÷12 折算成月均；与「月电量(度)」二选一',
    },
  },
  usage_period: { net: 'usagePeriod' },
  /** One of the vocabulary's ranges, or the text that was typed. */
  electricity_usage: {
    net: 'electricityUsage',
    older: ['usageKwhRaw'],
    kind: 'figure',
    title: '用电量',
  },
  /** "固定价" or "峰平谷". */
  price_mode: {
    net: 'priceMode',
    otherwise: '固定价',
    title: '计价方式',
    column: {
      aliases: '定价方式 定价模式 价格模式 签约价格模式 price_mode pricing_mode',
      help: '固定价 / 峰平谷，二选一（也认「一口价 / 峰平谷分时电价 / fixed / tou」）',
    },
  },
  fixed_price: {
    net: 'fixedPrice',
    kind: 'figure',
    title: '固定价',
    column: {
      aliases: '固定电价 合同价格 一口价 fixed_price',
      help: '计价方式为「固定价（一口价）」时填写，单位 元/kWh',
    },
  },
  peak_price: {
    net: 'peakPrice',
    kind: 'figure',
    title: '峰价',
    column: { aliases: 'peak_price', help: TIME_OF_USE },
  },
  flat_price: {
    net: 'flatPrice',
    kind: 'figure',
    title: '平价',
    column: { aliases: 'flat_price', help: TIME_OF_USE },
  },
  valley_price: {
    net: 'valleyPrice',
    kind: 'figure',
    title: '谷价',
    column: { aliases: 'valley_price', help: TIME_OF_USE },
  },
  source: {
    net: 'source',
    isOnlyOnBackend: true,
    column: { heading: '来源', aliases: '数据来源 source', help: '选填。数据来源，如：导入 / 地推 / 转介绍' },
  },
  owner_name: {
    net: 'ownerName',
    column: {
      heading: '用户名(选填)',
      aliases: '用户名 用户名（选填） 归属人 归属用户名 负责人 业务员 录入人 owner_name created_by',
      help: '选填。归属业务员的用户名（遇重名该行会被跳过并提示）',
    },
  },
  owner_user_id: {
    net: 'ownerUserId',
    otherwise: null,
    column: {
      heading: '用户ID(选填)',
      aliases: '用户ID 用户ID（选填） userID 归属用户ID ownerid owner_user_id',
      help: '选填。归属业务员的用户 ID，最精确（App「我的 → 账号」可复制）',
    },
  },

  remark: { net: 'remark', isOnlyOnBackend: true, title: '备注' },
  notes: { net: 'remark', isOnlyOnBackend: true },
  next_contact_time: { net: 'nextContactTime', title: '下次跟进' },
  last_contact_time: { net: 'lastContactTime' },
  appointment_date: { net: 'appointmentDate', otherwise: null },
  /** The call status of older leads. `followup_notes` holds their notes. */
  status: { net: 'status', older: ['call_status'], otherwise: '未联系' },
  followup_notes: { net: 'followupNotes' },
  created_by: { net: 'createdBy' },
  created_at: { net: 'createdAt' },
  updated_at: { net: 'updatedAt' },
  /** The customer created from this lead, and when that happened. */
  converted_to: { net: 'convertedTo' },
  converted_at: { net: 'convertedAt' },

  credit_code: { net: 'creditCode', isOnlyOnBackend: true },
  registered_capital: { net: 'registeredCapital', isOnlyOnBackend: true },
  registered_address: { net: 'registeredAddress', isOnlyOnBackend: true },
  lead_status: { net: 'leadStatus', isOnlyOnBackend: true },
  team_id: { net: 'teamId', isOnlyOnBackend: true, otherwise: null },
  group_id: { net: 'groupId', isOnlyOnBackend: true, otherwise: null },
} as const satisfies Record<string, LeadField>;

export type LeadFieldName = keyof typeof LEAD_FIELDS;

type Declared = typeof LEAD_FIELDS;

export type DeclaredLeadFields = {
  [Name in LeadFieldName]?: Declared[Name] extends { kind: string } ? string | number | null : string | null;
};

export const leadFields = Object.entries(LEAD_FIELDS) as [LeadFieldName, LeadField][];

/** Names of the fields that have a column in the spreadsheet. */
export type SheetFieldName = {
  [Name in LeadFieldName]: Declared[Name] extends { column: object } ? Name : never;
}[LeadFieldName];

export const leadColumns = leadFields.flatMap(([name, { title = '', kind, column }]) =>
  column ? [{ heading: title, ...column, name: name as SheetFieldName, kind }] : [],
);

export const LEAD_FIELD_TITLES: Readonly<Record<string, string>> = Object.fromEntries(
  leadFields.flatMap(([name, { title }]) => (title ? [[name, title]] : [])),
);

/** Fields of a lead that make sense only together. */
export const LEAD_FIELDS_TOGETHER = [
  ['price_mode', 'fixed_price', 'peak_price', 'flat_price', 'valley_price'],
  ['electricity_usage', 'usage_period', 'usage_raw_kwh', 'usage_monthly_kwh'],
  // Screens show the last note as the remark.
  ['remark', 'last_note'],
];
