import { todayKey, toLocalDateKey } from '@/core/lib/dateKeys';
import { momentText } from '@/core/lib/dateText';
import { userIn, userInfo, userName } from '@/core/session/signedIn';
import { firstText } from '@/records/base/fields';

import type { Figures } from '../counting/figures';
import { getPeriodLabel, rangeFor } from '../counting/periods';
import { isSigned } from '../counting/statusStats';
import { type CustomerVisitGroup, visitDateText } from '../counting/visitRows';
import { type CustomerValues, fillShareTemplate, type GlobalValues } from '../settings/shareTemplate';
import { getDateRangeText } from './classic';
import { distinct } from './lines';
import { dayAfter, followedUpNames, remindedNames } from './plans';

/** Fills the user's own template with the figures. */
export const customText = async (template: string, figures: Figures): Promise<string> =>
  fillShareTemplate(template, await globalValues(figures), figures.groups.map(customerValues));

async function globalValues(figures: Figures): Promise<GlobalValues> {
  const { span, groups, totals, spanStats, added, shareSettings } = figures;
  const [sharer, plan] = await Promise.all([sharerName(), plannedNames(figures).catch(() => [])]);
  const now = Date.now();
  const today = toLocalDateKey(now);
  return {
    '@拜访客户数': `${groups.length}个`,
    '@实地拜访数': `${totals.onsiteTotal}次`,
    '@电话拜访数': `${totals.phoneTotal}次`,
    '@待跟进数': `${spanStats.pending}个`,
    '@已签约数': `${spanStats.signed}个`,
    '@有意向数': `${spanStats.interested}个`,
    '@无意向数': `${spanStats.notInterested}个`,
    '@竞品签约数': `${spanStats.competitor}个`,
    '@到期未续约数': `${spanStats.expired}个`,
    '@新增客户数': `${added}个`,
    '@统计日期': getDateRangeText(span, shareSettings.dateFormat) || today,
    '@统计周期': getPeriodLabel(span.period),
    '@当日日期': today,
    '@分享时间': momentText(now),
    '@分享人': sharer,
    '@明日规划': plan.join('、') || '暂无',
  };
}

const sharerName = async (): Promise<string> =>
  firstText(userIn(await userInfo.read()) ?? {}, 'display_name', 'nickname', 'username') || userName.read();

/**
 * Names the customers due on the day after the period. For "上月", whose next day is long past, that is tomorrow.
 */
async function plannedNames({ span, sources }: Figures): Promise<string[]> {
  const day = dayAfter(span.period === 'last_month' ? todayKey() : rangeFor(span)[1]);
  const [reminded, { customers }] = await Promise.all([remindedNames(sources, day), sources.customers()]);
  const unsigned = customers.filter((customer) => !isSigned(customer));
  return distinct([...reminded, ...followedUpNames(unsigned, day)]);
}

function customerValues({ shop_sign_name, visits }: CustomerVisitGroup, index: number): CustomerValues {
  const [first] = visits;
  return {
    '@序号': String(index + 1),
    '@客户名字': shop_sign_name,
    '@联系人': first.contact_name,
    '@电话': first.phone,
    '@地址': first.address,
    '@客户状态': first.status,
    '@经营类型': first.business_type,
    '@所属地区': first.route,
    '@拜访类型': first.visit_type,
    '@拜访时间': visitDateText(first.visit_date),
    '@拜访内容': first.content,
    '@备注': first.note,
    '@现场照片': first.pictures > 0 ? `${first.pictures}张` : '',
    '@合同进度': first.contract_process,
    '@合同价格': first.contract_price,
    '@合同到期': first.contract_expiry_date,
    '@续约状态': first.renewal_status,
    '@竞争对手': first.competitor_name,
    '@竞品价格': first.competitor_price,
    '@进度状态': first.customer_status,
    '@拜访次数': String(visits.length),
  };
}
