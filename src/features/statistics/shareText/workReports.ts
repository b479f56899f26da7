import { todayKey } from '@/core/lib/dateKeys';
import { weekdayText } from '@/core/lib/dateText';
import { type DayWindow, isInWindow, periodWindow } from '@/core/lib/dayWindows';
import { dayOf } from '@/records/base/times';
import type { VisitKind, VisitView } from '@/records/customers';

import type { Figures } from '../counting/figures';
import type { Sources } from '../counting/sources';
import { countAdded, type StatusStats, statusTotal } from '../counting/statusStats';
import type { ShareSettings } from '../settings/shareSettings';
import { distinct, type Line, textOfLines } from './lines';
import { dayAfter } from './plans';

/** Reports of today and of this week, whatever period the tab shows. */

const RULE = '━'.repeat(18);
const MOST_LISTED = 5;

export async function dailyReport({ sources, statusStats, shareSettings }: Figures): Promise<string> {
  const today = todayKey();
  const { visits, added } = await workOf(sources, [today, today]);
  const open = (await sources.reminders()).filter(
    ({ reminder_time, status }) => dayOf(reminder_time) === today && status !== 'completed',
  );
  const details = byCustomer(visits).map(({ name, visits }, index) => {
    const kinds = distinct(visits.map(({ kind }) => (kind === 'onsite' ? '实地' : '电话')));
    return `${index + 1}. ${name}（${kinds.join('/')}）`;
  });
  return report(`【工作日报】${today} ${weekdayText(today)}`, shareSettings, [
    ['[拜访] 今日拜访', ...visitCounts(visits)],
    details.length > 0 && ['[详情] 拜访详情', ...details],
    ['[概况] 客户概况', ...statusCounts(statusStats)],
    added > 0 && [`[新增] 今日新增客户：${added} 个`],
    open.length > 0 && [
      `[提醒] 待跟进提醒：${open.length} 项`,
      ...open
        .slice(0, MOST_LISTED)
        .map(({ content, customer_name }) => `  · ${content || customer_name || '无标题'}`),
      open.length > MOST_LISTED && `  ...等${open.length}项`,
    ],
  ]);
}

export async function weeklyReport({ sources, statusStats, shareSettings }: Figures): Promise<string> {
  const [monday, today] = periodWindow('week');
  const { visits, added } = await workOf(sources, [monday, today]);
  const days: string[] = [];
  for (let day = monday; day <= today; day = dayAfter(day)) {
    const ofDay = visits.filter((visit) => visit.day === day);
    days.push(
      `${weekdayText(day).at(-1)}：实地${count(ofDay, 'onsite')} 电话${count(ofDay, 'phone')} 共${ofDay.length}`,
    );
  }
  const ranking = byCustomer(visits)
    .sort((one, other) => other.visits.length - one.visits.length)
    .slice(0, MOST_LISTED)
    .map(({ name, visits }, index) => `${index + 1}. ${name}：${visits.length}次`);
  return report(`【工作周报】${monday} ~ ${today}`, shareSettings, [
    ['[拜访] 本周拜访', ...visitCounts(visits)],
    ['[日历] 每日明细', ...days],
    ranking.length > 0 && ['[排行] 客户拜访排行', ...ranking],
    [
      '[统计] 客户总览',
      `总客户数：${statusTotal(statusStats)}`,
      ...statusCounts(statusStats),
      statusStats.competitor > 0 && `竞品签约：${statusStats.competitor}`,
    ],
    [`[新增] 本周新增客户：${added} 个`],
  ]);
}

function report(
  heading: string,
  { showFooter, footerText }: ShareSettings,
  blocks: (Line[] | false)[],
): string {
  const body = blocks.flatMap((lines) => (lines ? ['', ...lines] : []));
  return textOfLines([heading, RULE, ...body, '', RULE]) + (showFooter ? footerText : '');
}

/** Returns the visits of these days and the number of customers created on them. */
async function workOf(sources: Sources, days: DayWindow) {
  const [{ entries }, { customers }] = await Promise.all([sources.visits(), sources.customers()]);
  return {
    visits: entries.filter(({ kind, day }) => kind && isInWindow(day, days)),
    added: countAdded(customers, days),
  };
}

/** Groups the visits by customer, in the order of the first visit. */
function byCustomer(visits: readonly VisitView[]) {
  const customers = new Map<string, { name: string; visits: VisitView[] }>();
  for (const visit of visits) {
    const key = visit.customerId || visit.customerName;
    const customer = customers.get(key) ?? { name: visit.customerName || '未命名', visits: [] };
    customer.visits.push(visit);
    customers.set(key, customer);
  }
  return [...customers.values()];
}

const count = (visits: readonly VisitView[], kind: VisitKind) =>
  visits.filter((visit) => visit.kind === kind).length;

const visitCounts = (visits: readonly VisitView[]) => [
  `实地拜访：${count(visits, 'onsite')} 次`,
  `电话拜访：${count(visits, 'phone')} 次`,
  `合计：${visits.length} 次`,
];

const statusCounts = ({ pending, signed, interested, notInterested }: StatusStats) => [
  `待跟进：${pending} | 已签约：${signed}`,
  `有意向：${interested} | 无意向：${notInterested}`,
];
