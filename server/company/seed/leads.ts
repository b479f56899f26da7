import { randomUUID } from 'node:crypto';

import { locate } from '../../shared/places';
import type { Company } from '../base/company';
import { DAY, type ServiceTime } from '../base/time';
import { leadDefaults } from '../leads/records';
import { customerId } from './customers';
import { ago } from './moments';
import { people } from './people';

/** Returns the id of the n-th demo lead, starting at 0. It is the same in every new database. */
export const leadId = (n: number) => `1ead0000-0000-4000-8000-${String(n).padStart(12, '0')}`;

const leadsOf: [owner: string, leads: string[]][] = [
  [
    people.wangLei,
    [
      '华盛汽修厂 汽车服务',
      '天马石材厂 砖瓦石材',
      '友谊宾馆 住宿餐饮',
      '大众洗浴中心 住宿餐饮',
      '福源粮油店 批发零售',
      '民乐幼儿园 教育学校',
      '诚信建材行 建材',
      '富民养殖场 养殖业',
      '清泉饮用水厂 食品加工',
      '锦绣服装厂 纺织服装',
      '万通物流园 仓储物流',
      '宏发砂石料场 砂石料场',
      '美味斋餐厅 住宿餐饮',
      '双龙加油站 加油站',
    ],
  ],
  [people.liNa, ['晨光印刷厂 造纸印刷', '百姓大药房 批发零售', '家和家具城 木材家具', '鑫源门窗厂 建材']],
  [
    people.chenGang,
    ['绿谷农庄 种植业', '草原奶制品厂 乳制品加工', '荣华宴会厅 住宿餐饮', '兴隆五金店 批发零售'],
  ],
  [people.sunTao, ['永盛纸箱厂 包装材料', '蓝天洗车行 汽车服务', '金阳冷库 冷库仓储', '光明眼镜店 批发零售']],
  [
    people.wuJing,
    ['大漠果品厂 果品加工', '平安停车场 交通运输', '瑞丰棉籽油厂 农产品加工', '长青苗圃 农林牧渔'],
  ],
];

const statuses = ['待跟进', '有意向', '无意向'];
const entryStatuses = ['未入市', '已入市', '未续约合同'];
const tags = ['高价客户', '重点跟进', '已报价', '已拒绝'];
const usages = ['1-2万度电', '3-5万度电', '6-10万度电', '11-15万度电'];
const regions = ['喀什地区喀什市', '喀什地区疏附县', '喀什地区伽师县'];

const FOLLOW_UPS = 20;
const followUps = [
  { type: 'phone', title: '电话', visitResult: '已打电话联系', content: '负责人在忙，约好明天上午再打。' },
  { type: 'wechat', title: '微信', visitResult: '已加微信', content: '发了公司介绍和报价样例。' },
  { type: 'visit', title: '实地拜访', visitResult: '已见面', content: '看了电费单，单价偏高，有谈的余地。' },
  { type: 'note', title: '备注', content: '合同年底到期，十一月再联系。' },
];

/** Returns the demo leads as rows of the database. */
export function leadRows(time: ServiceTime) {
  const leads = leadsOf.flatMap(([owner, lines]) => lines.map((line) => ({ owner, line })));
  return leads.map(({ owner, line }, n) => {
    const [name, industryType] = line.split(' ') as [string, string];
    const third = Math.floor(n / 3) % 3;
    const region =
      owner === people.sunTao || owner === people.wuJing ? '阿克苏地区阿克苏市' : regions[n % 3]!;
    const address = `${region}工业大道${5 + n * 4}号`;
    const position = locate(address)!;
    const monthly = 9000 + n * 2100;
    const isYearly = n % 4 === 3;
    const isFixed = n % 2 === 0;
    const created = ago(time, (n * 11) % 50, '09:30');
    return {
      id: leadId(n),
      owner_id: owner,
      fields: {
        ...leadDefaults,
        shopSignName: name,
        customerName: `${region.replace(/^.*地区/, '').replace(/市$/, '')}${name}有限公司`,
        contactName: ['李经理', '阿不都老板', '王厂长', '热娜主任'][n % 4],
        contactPhone: `1990000${2000 + n}`,
        address,
        region,
        industryType,
        customerStatus: statuses[n % 3],
        entryStatus: entryStatuses[third],
        electricityUsage: usages[n % usages.length],
        usagePeriod: isYearly ? '年' : '月',
        usageRawKwh: isYearly ? monthly * 12 : monthly,
        usageMonthlyKwh: monthly,
        priceMode: isFixed ? '固定价' : '峰平谷',
        ...(isFixed ? { fixedPrice: '0.42' } : { peakPrice: '0.55', flatPrice: '0.40', valleyPrice: '0.22' }),
        ...(n % 5 && {
          followUpTag: JSON.stringify(n % 7 ? [tags[n % 4]] : [tags[n % 4], tags[(n + 1) % 4]]),
        }),
        // Every third lead has no position yet.
        ...(n % 3 !== third && { lat: position.lat, lng: position.lng }),
        ...(n % 4 === 0 && { visibility: 'group' }),
        // This lead has become a customer.
        ...(n === 1 && { convertedTo: customerId(8), convertedAt: time.iso(ago(time, 3, '11:00')) }),
      },
      created_at: created,
      updated_at: created,
    };
  });
}

export function seedLeads({ db, time }: Company): void {
  for (const row of leadRows(time)) db.insert('leads', row);

  for (let n = 0; n < FOLLOW_UPS; n += 1) {
    const lead = n % 14;
    const at = ago(time, Math.floor(((lead * 11) % 50) / (n < 14 ? 2 : 5)), `${10 + (n % 7)}:20`);
    const followUp = followUps[n % followUps.length]!;
    db.insert('lead_followups', {
      id: randomUUID(),
      lead_id: leadId(lead),
      fields: { ...followUp, ...(n % 3 === 0 && { nextVisitDate: time.day(time.now() + (n + 1) * DAY) }) },
      created_by: people.wangLei,
      created_at: at,
    });
    db.run(
      `UPDATE leads SET updated_at = max(updated_at, ?), fields = json_set(fields, '$.lastContactTime', ?) WHERE id = ?`,
      at,
      time.iso(at),
      leadId(lead),
    );
  }
}
