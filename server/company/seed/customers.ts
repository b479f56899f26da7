import { locate } from '../../shared/places';
import type { Company } from '../base/company';
import { DAY, type ServiceTime } from '../base/time';
import type { Fields } from '../base/values';
import { addSignedCompany } from '../customers/duplicateRoutes';
import { customerColumns } from '../customers/records';
import { ago } from './moments';
import { people } from './people';

/**
 * Returns the id of the n-th demo customer, starting at 0. It is the same in every new database, so that links
 * to the customer keep working.
 */
export const customerId = (n: number) => `c0000000-0000-4000-8000-${String(n).padStart(12, '0')}`;

/**
 * Sign, business type and status of each customer. 王磊 comes first, because the first customers of each status
 * get the dates that need attention.
 */
const customersOf: [owner: string, customers: string[]][] = [
  [
    people.wangLei,
    [
      '金穗面粉厂 工厂 有意向',
      '天缘大酒店 酒店 我方已签约',
      '丝路商贸城 商贸企业 我方已签约',
      '昆仑商贸行 商贸企业 待跟进',
      '古城烤包子店 餐厅 待跟进',
      '阳光花园物业 物业 我方已签约',
      '第三中学 教育单位 有意向',
      '惠民医院 医疗机构 到期未续约',
      '绿洲充电站 充电桩 有意向',
      '南湖超市 店铺 待跟进',
      '行政服务中心 机关单位 我方已签约',
      '红枣加工厂 工厂 竞品已签约',
      '巴扎布艺店 店铺 无意向',
      '石榴籽餐厅 餐厅 待跟进',
      '雪莲酒店 酒店 有意向',
      '恒泰建材厂 工厂 到期未续约',
      '新城物业 物业 竞品已签约',
      '胡杨幼儿园 教育单位 待跟进',
      '仁和诊所 医疗机构 无意向',
      '旺角手机店 店铺 待跟进',
      '众鑫商贸 商贸企业 有意向',
      '东湖停车充电站 充电桩 待跟进',
    ],
  ],
  [
    people.liNa,
    [
      '玉石珠宝店 店铺 有意向',
      '和顺拉面馆 餐厅 待跟进',
      '西域民宿 酒店 我方已签约',
      '百合美容院 店铺 无意向',
      '向阳小学 教育单位 待跟进',
    ],
  ],
  [
    people.chenGang,
    [
      '核桃油脂厂 工厂 有意向',
      '农机配件行 商贸企业 待跟进',
      '乡镇卫生院 医疗机构 我方已签约',
      '水泥制品厂 工厂 竞品已签约',
      '棉花加工厂 工厂 待跟进',
    ],
  ],
  [people.kashgarAdmin, ['丝绸手工坊 店铺 有意向', '文化馆 机关单位 待跟进']],
  [people.kashgarOwner, ['工业园管委会 机关单位 我方已签约', '冷链仓储中心 商贸企业 有意向']],
  [
    people.sunTao,
    [
      '多浪大酒店 酒店 有意向',
      '苹果冷库 工厂 我方已签约',
      '塔河物业 物业 待跟进',
      '龟兹餐厅 餐厅 到期未续约',
    ],
  ],
  [people.wuJing, ['长绒棉纺厂 工厂 竞品已签约', '瀚海烧烤店 餐厅 待跟进', '康宁医院 医疗机构 有意向']],
  [people.mustChangePassword, ['快充驿站 充电桩 待跟进']],
  [people.aksuOwner, ['附属实验学校 教育单位 我方已签约', '金桥商贸 商贸企业 无意向']],
];

const poolCustomers = [
  '老城茶馆 餐厅 待跟进',
  '城北砖厂 工厂 无意向',
  '金叶超市 店铺 待跟进',
  '安居物业 物业 到期未续约',
  '明德培训学校 教育单位 待跟进',
  '顺达物流 商贸企业 有意向',
];

const aksuPeople: string[] = [people.sunTao, people.wuJing, people.mustChangePassword, people.aksuOwner];
const kashgarPlaces = ['喀什地区喀什市', '喀什地区疏勒县', '喀什地区莎车县'];
const aksuPlaces = ['阿克苏地区阿克苏市', '阿克苏地区温宿县', '阿克苏地区库车市'];

const streets = ['人民东路', '解放南路', '迎宾大道', '团结路', '幸福街', '建设西路', '友谊路'];
export const contacts = [
  '艾力·买买提',
  '刘洋',
  '古丽·阿不都',
  '张志远',
  '帕提古丽',
  '马海涛',
  '吐尔逊·卡德尔',
  '周敏',
  '杨帆',
];
const usages = ['1-2万度电', '3-5万度电', '6-10万度电', '11-15万度电', '20-30万度电'];

/** Suffixes of registered company names, by business type. Public institutions have none. */
const suffixes: Record<string, string> = {
  工厂: '实业有限公司',
  物业: '物业服务有限公司',
  酒店: '酒店管理有限公司',
  餐厅: '餐饮管理有限公司',
  店铺: '百货有限公司',
  商贸企业: '商贸有限公司',
  充电桩: '新能源科技有限公司',
};

/** Days until the contracts of the first signed customers end. The others end next year. */
const CONTRACT_ENDS = [5, 20, 45];
/** Days until the next follow-up: today, yesterday and next week. */
const FOLLOW_UPS = [0, -1, 7];

/** Returns a day of this month (0), the next (1) and so on. */
function dayOfMonth(time: ServiceTime, months: number, day: number): string {
  const [year, month] = time.day().split('-').map(Number);
  return new Date(Date.UTC(year!, month! - 1 + months, day)).toISOString().slice(0, 10);
}

/** Returns the fields that depend on a customer's status. `nth` counts the customers with that status. */
function statusFields(time: ServiceTime, status: string, nth: number): Fields {
  const day = (days: number) => time.day(time.now() + days * DAY);
  switch (status) {
    case '我方已签约': {
      const end = CONTRACT_ENDS[nth] ?? 300 + nth * 20;
      const contract = {
        contractDate: day(end - 365),
        contractExpiryDate: day(end),
        contractPrice: '0.385',
        pricingMode: nth % 2 ? 'tou' : 'fixed',
        ...(nth % 2 && { peakPrice: '0.52', flatPrice: '0.38', valleyPrice: '0.21' }),
        marketStatus: '已入市',
        legalPerson: contacts[nth % contacts.length],
        creditCode: `91653101MA7DEMO${String(nth).padStart(2, '0')}X`,
      };
      if (nth > 1) return { ...contract, renewalStatus: '已完成次年续签', contractProcess: '全部流程办结' };
      const renewalDate = dayOfMonth(time, nth, nth ? 15 : 28);
      return { ...contract, renewalDate, renewalStatus: '今年年底要续约', contractProcess: '待国网全套核验' };
    }
    case '到期未续约':
      return {
        contractExpiryDate: day(-10 - nth * 30),
        renewalStatus: '过期未续签',
        marketStatus: '未续约合同',
      };
    case '竞品已签约':
      return {
        competitorName: '其他售电公司',
        competitorPrice: '0.395',
        competitorExpiryDate: day(90 + nth * 30),
      };
    case '待跟进': {
      const days = FOLLOW_UPS[nth];
      if (days === undefined) return {};
      return { followUpDate: day(days), followUpTime: '15:30', nextFollowupDate: day(days) };
    }
    default:
      return {};
  }
}

/** Indexes of customers without a position; the last two have no address either. */
const WITHOUT_POSITION = [18, 19, 20, 21];
const WITHOUT_ADDRESS = [20, 21];

/** Returns the demo customers as rows of the database, but with all their fields in `fields`. */
export function customerRows(time: ServiceTime) {
  const nthOf = new Map<string, number>();
  const rows: { fields: Fields; [column: string]: unknown }[] = [];

  const add = (line: string, ownerId: string | null, more: Fields) => {
    const n = rows.length;
    const [sign, businessType, status] = line.split(' ') as [string, string, string];
    const nth = nthOf.get(status) ?? 0;
    nthOf.set(status, nth + 1);
    const region = (ownerId && aksuPeople.includes(ownerId) ? aksuPlaces : kashgarPlaces)[n % 3]!;
    const county = region.replace(/^.*地区/, '');
    const suffix = suffixes[businessType];
    const address = `${region}${streets[n % streets.length]}${12 + n * 3}号`;
    const position = locate(address)!;
    const usage = 8000 + n * 3700;
    const fields: Fields = {
      shopSignName: sign,
      companyName: suffix ? county.replace(/市$/, '') + sign.slice(0, 2) + suffix : county + sign,
      contactName: contacts[n % contacts.length],
      contactPhone: `1990000${1000 + n}`,
      region,
      customerStatus: status,
      businessType,
      visitType: n % 3 ? '实地拜访' : '电话拜访',
      source: '录入',
      usageKwhRaw: usage,
      // In units of 10,000 kWh.
      monthlyVolume: usage / 10_000,
      usageTier: usages[n % usages.length],
      ...(WITHOUT_ADDRESS.includes(n) ? {} : { address }),
      ...(WITHOUT_POSITION.includes(n) ? {} : { lat: position.lat, lng: position.lng }),
      ...statusFields(time, status, nth),
    };
    const created = ago(time, (n * 7) % 61, '09:10');
    rows.push({
      id: customerId(n),
      fields,
      owner_id: ownerId,
      created_by: ownerId ?? people.liNa,
      created_at: created,
      updated_at: created,
      ...more,
    });
  };

  for (const [owner, lines] of customersOf) for (const line of lines) add(line, owner, {});
  poolCustomers.forEach((line, i) =>
    add(line, null, { in_pool: true, returned_at: ago(time, i * 2, '08:00') }),
  );
  return rows;
}

export function seedCustomers({ db, time }: Company): void {
  for (const { fields, ...row } of customerRows(time))
    db.insert('customers', { ...row, ...customerColumns(fields) });
}

/** Adds companies that have signed already; the first is one of 王磊's customers under another sign. */
export function seedSignedCompanies(company: Company): void {
  const rows = [
    ['昆仑百货批发部', '喀什昆仑商贸有限公司', '马志强', '喀什团队', '城区组', '已签三年合同，请勿重复签约'],
    ['宏图印刷', '喀什宏图印务有限公司', '古丽娜', '喀什团队', '城区组'],
    ['塔里木果品', '阿克苏塔里木果品有限公司', '赵敏', '阿克苏团队', '一组'],
  ];
  rows.forEach(([shopSignName, companyName, ownerName, teamName, groupName, remark], i) => {
    const signed = { shopSignName, companyName, ownerName, teamName, groupName, remark };
    addSignedCompany(company, signed, ago(company.time, 40 + i * 30, '10:00'));
  });
}
