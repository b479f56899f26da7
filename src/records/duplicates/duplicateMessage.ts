import { momentText } from '@/core/lib/dateText';
import { timeOf } from '@/records/base/times';

import type { DupCustomer, DuplicateCheckResult } from './duplicateCheck';

const NONE = '—';
const INDENT = '     ';
const WIDE_BLANK = '\u3000';

const timeShown = (value: string | null | undefined): string =>
  value ? momentText(timeOf(value)) || value : NONE;

function describe(customer: DupCustomer, number: number): string[] {
  const { teamName, groupName } = customer;
  const owner = customer.ownerName || NONE;
  const ownerAndTeam = teamName ? `${owner}（${teamName}${groupName ? ` / ${groupName}` : ''}）` : owner;
  const isOnSignedList = customer.source === 'signed_list';
  const status = isOnSignedList
    ? '已签客户名单（我们公司已签过）'
    : customer.customerStatusText || customer.customerStatus || NONE;
  const remark = customer.remarkText || (isOnSignedList ? '请勿重复签约' : NONE);

  const details = isOnSignedList
    ? [
        '注意：这条来自后台导入的已签客户名单，请勿重复签约',
        `签约人：${ownerAndTeam}`,
        `客户状态：${status}`,
        `备注：${remark}`,
      ]
    : [
        `归属人：${ownerAndTeam}`,
        `首次录入：${customer.createdByName || owner}（${timeShown(customer.createdAt)}）`,
        `跟进人：${customer.followUpPerson || NONE}${WIDE_BLANK}跟进日期：${customer.followUpDate || NONE}`,
        `客户状态：${status}${WIDE_BLANK}备注：${remark}`,
        `最后编辑：${timeShown(customer.lastEditedAtText)}`,
      ];
  const name = customer.shopSignName || customer.companyName || '未命名';
  return [`  ${number}. ${name}`, ...details.map((line) => INDENT + line)];
}

/** Returns the warning shown before a save: one block per reason, each with its first customers. */
export function formatDuplicateMessage(result: DuplicateCheckResult, shownPerReason = 3): string {
  if (!result.duplicated) return '';
  return result.reasons
    .map(({ label, value, customers }) => {
      const rest = customers.length - shownPerReason;
      return [
        `【${label}重复】${value}`,
        ...customers.slice(0, shownPerReason).flatMap((customer, index) => describe(customer, index + 1)),
        ...(rest > 0 ? [`  ……另有 ${rest} 条`] : []),
      ].join('\n');
    })
    .join('\n\n');
}
