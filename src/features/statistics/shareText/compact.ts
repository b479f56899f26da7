import { chineseDate } from '@/core/lib/dateText';
import { type DayWindow, isInWindow } from '@/core/lib/dayWindows';
import { firstText } from '@/records/base/fields';
import { shouldShowFollowUpSchedule } from '@/records/vocabulary/vocabularies';

import type { Figures } from '../counting/figures';
import { getPeriodLabel, rangeFor } from '../counting/periods';
import type { Sources } from '../counting/sources';
import { hasContract } from '../counting/statusStats';
import { UNKNOWN_CUSTOMER } from '../counting/visitRows';
import type { ShareSettings } from '../settings/shareSettings';
import { distinct, labelled, type Line, textOfLines } from './lines';
import { dayAfter, followedUpNames, remindedNames } from './plans';

/**
 * Builds the compact summary of who was visited, who has signed and who is next. For "上月" it covers today
 * instead.
 */
export async function compactText({ span, sources }: Figures, settings: ShareSettings): Promise<string> {
  const period = span.period === 'last_month' ? 'today' : span.period;
  const [first, last] = rangeFor({ ...span, period });
  const word = period === 'custom' ? '该区间' : getPeriodLabel(period);
  const { visited, signed } = await workOf(sources, [first, last]);
  const planned = await plannedNames(sources, dayAfter(last));

  const blank = settings.showBlankLine && '';
  const numbered = (names: Iterable<string>, below: (name: string) => Line = () => false): Line[] =>
    [...names].flatMap((name, index) => [index > 0 && blank, `${index + 1}、${name}`, below(name)]);
  const remark = (name: string) => settings.compactShowRemark && labelled('备注：', visited.get(name) ?? '');
  const hasSigning = signed.size > 0 || settings.compactShowSigningWhenZero;
  return textOfLines([
    `${distinct([first, last]).map(chineseDate).join('至')}工作汇总`,
    ...(settings.businessManagers ? [`业务经理：${settings.businessManagers}`, blank] : []),
    ...(settings.compactShowTotalVisit ? [`${word}总拜访客户：${visited.size + signed.size}家`, blank] : []),
    `一、${word}拜访明细：${visited.size}家。`,
    ...numbered(visited.keys(), remark),
    blank,
    ...(hasSigning ? [`二、${word}成功签约：${signed.size}家。`, ...numbered(signed), blank] : []),
    '三、明日工作规划：',
    ...numbered(planned),
  ]);
}

/**
 * Returns the names of customers who have signed, and of others who were visited, with the note of their first
 * listed visit.
 */
async function workOf(sources: Sources, days: DayWindow) {
  const work = { visited: new Map<string, string>(), signed: new Set<string>() };
  try {
    const [{ entries }, { all }, everyone] = await Promise.all([
      sources.visits(),
      sources.customers(),
      sources.everyCustomer(),
    ]);
    const customers = new Map(
      [...all, ...everyone.customers].map((customer) => [String(customer.id), customer]),
    );
    const told = new Map(
      entries
        .toReversed()
        .flatMap(({ customerId: id, customerName: name }) => (id && name ? [[id, name]] : [])),
    );
    const nameOf = (id: string) =>
      firstText(customers.get(id) ?? {}, 'shop_sign_name', 'name', 'company_name', 'contact_name') ||
      told.get(id);
    const signed = new Set(all.filter((customer) => hasContract(customer, days)).map(({ id }) => String(id)));
    for (const id of signed) work.signed.add(nameOf(id) ?? UNKNOWN_CUSTOMER);
    for (const { day, customerId, customerName, kind, note } of entries) {
      // A visit keeps the name that the customer had then, which may have been corrected since.
      const name = nameOf(customerId) || customerName;
      if (!name || !kind || !isInWindow(day, days)) continue;
      if (!signed.has(customerId) && !work.visited.has(name)) work.visited.set(name, note);
    }
  } catch (error) {
    console.error('[简约分享] 获取拜访记录失败:', error);
  }
  return work;
}

async function plannedNames(sources: Sources, day: string): Promise<string[]> {
  let names: string[] = [];
  try {
    names = await remindedNames(sources, day);
    const scheduled = (await sources.customers()).all.filter((customer) =>
      shouldShowFollowUpSchedule(firstText(customer, 'customer_status', 'status')),
    );
    names = names.concat(followedUpNames(scheduled, day));
  } catch (error) {
    console.error('[简约分享] 获取次日预约失败:', error);
  }
  return distinct(names);
}
