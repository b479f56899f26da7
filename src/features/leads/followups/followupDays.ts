import { toLocalDateKey } from '@/core/lib/dateKeys';
import { timeText } from '@/core/lib/dateText';
import { isInWindow, periodWindow, sinceSunday } from '@/core/lib/dayWindows';
import type { LeadFollowup } from '@/records/base/leadTypes';
import { timeOf } from '@/records/base/times';

import { labelled } from '../actions/copyAndSay';
import { readVisibleFollowups } from '../history/visibleFollowups';

/** The follow-ups written on this phone, day by day. */

interface DatedFollowup {
  followup: LeadFollowup;
  /** The local day as YYYY-MM-DD; empty if the follow-up has no valid time. */
  day: string;
}

export type DayRange = 'all' | 'today' | 'yesterday' | 'week';

/** Reads the follow-ups, newest first. */
export const loadDatedFollowups = async (): Promise<DatedFollowup[]> =>
  (await readVisibleFollowups()).cached
    .map((followup) => ({ followup, moment: timeOf(followup.created_at) }))
    .sort((a, b) => (b.moment || 0) - (a.moment || 0))
    .map(({ followup, moment }) => ({ followup, day: toLocalDateKey(moment) }));

export function inRange(list: readonly DatedFollowup[], range: DayRange): readonly DatedFollowup[] {
  if (range === 'all') return list;
  const window = range === 'week' ? sinceSunday() : periodWindow(range);
  return list.filter(({ day }) => isInWindow(day, window));
}

/** Formats a day as "2026/3/5". */
export const dayHeading = (day: string): string => day.replace(/-0?/g, '/');

/** Formats the time of a follow-up as "3月5日 09:07". */
export function followupTime({ created_at }: LeadFollowup): string {
  const date = new Date(timeOf(created_at));
  const time = timeText(date);
  return time && `${date.getMonth() + 1}月${date.getDate()}日 ${time}`;
}

export const singleCopyText = (followup: LeadFollowup): string =>
  labelled([
    ['客户: ', followup.customer_name],
    ['类型: ', followup.type],
    ['内容: ', followup.content],
    ['标签: ', followup.tag],
    ['时间: ', followupTime(followup)],
    ['操作人: ', followup.created_by],
  ]).join('\n');

/** Returns one line for each selected follow-up, in the order of the list. */
export const selectionCopyLines = (list: readonly DatedFollowup[], chosen: ReadonlySet<string>): string[] =>
  list
    .filter(({ followup }) => chosen.has(followup.id))
    .map(({ followup }) => {
      const facts = labelled([
        ['客户: ', followup.customer_name],
        ['内容: ', followup.content],
        ['标签: ', followup.tag],
      ]);
      return [...facts, `时间: ${followupTime(followup)}`].join(' | ');
    });
