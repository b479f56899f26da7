import { copyText } from '@/platform/clipboard';
import { trimmedText } from '@/records/base/fields';
import { bareNumber } from '@/records/base/phoneSearch';
import type { Customer } from '@/records/base/types';
import { getLocalCustomers, readCustomerList } from '@/records/customers';
import { checkCustomerDuplicate, type DuplicateCheckResult } from '@/records/duplicates/duplicateCheck';
import { formatDuplicateMessage } from '@/records/duplicates/duplicateMessage';
import type { DuplicateCheck } from '@/records/queue';
import { showAlert } from '@/ui/dialogs';

import type { CustomerForm } from '../customerFormState';
import type { FormScreen } from '../FormSession';

type Screen = Pick<FormScreen, 'alert' | 'open'>;

/** Returns the duplicate checks: against the customers on this phone, and against those of colleagues. */
export const duplicateChecks = (form: CustomerForm, newId: string, screen: Screen): DuplicateCheck[] => [
  async () => {
    // A phone number may occur only in unfinished changes.
    const { customers } = await readCustomerList(undefined, { unfinishedChanges: true });
    const others = customers.filter(({ id }) => id !== newId);
    const same = sameCustomers(others, form);
    return same.length > 0 ? (isLate) => askAboutSame(same, screen, isLate) : null;
  },
  async () => {
    const found = await checkCustomerDuplicate({
      shopSignName: form.shopSignName.trim(),
      companyName: form.companyName.trim(),
      contactPhone: form.phone.trim(),
    });
    if (!found.duplicated) return null;
    const existing = openableCustomer(found, await getLocalCustomers().catch(() => []));
    return (isLate) => (isLate ? tellOfSimilar(found, screen) : askAboutSimilar(found, existing, screen));
  },
];

/** Returns a line for each field in which an existing customer equals the new one. */
function sameCustomers(customers: readonly Customer[], form: CustomerForm): string[] {
  const compared = [
    { field: 'shop_sign_name', label: '门头名称', value: form.shopSignName.trim() },
    { field: 'phone', label: '手机号', value: form.phone.trim() },
    { field: 'company_name', label: '公司名称', value: form.companyName.trim() },
  ];
  const spelled = (field: string, text: string) => (field === 'phone' ? bareNumber(text) : text);
  return compared
    .filter(
      ({ field, value }) =>
        value && customers.some((one) => spelled(field, trimmedText(one[field])) === spelled(field, value)),
    )
    .map(({ label, value }) => `${label}"${value}"已存在`);
}

/** Returns the values quoted in the lines, for the clipboard. */
const namesIn = (lines: readonly string[]): string =>
  lines.map((line) => /"([^"]*)"/.exec(line)?.[1] ?? '').join(', ');

/** Returns the id of the first similar customer that the user may open, or null. */
function openableCustomer({ reasons }: DuplicateCheckResult, readable: readonly Customer[]): string | null {
  const ids = new Set(readable.map(({ id }) => id));
  return reasons.flatMap(({ customers }) => customers).find(({ id }) => ids.has(id))?.id ?? null;
}

/** Asks whether to save a duplicate. Copying the names or looking them up first counts as no. */
function askAboutSame(same: readonly string[], { alert, open }: Screen, isLate: boolean): Promise<boolean> {
  const copy = async () => {
    await copyText(namesIn(same));
    void alert.showWarning('已复制', '重复的客户名称已复制到剪贴板');
  };
  return new Promise((answer) => {
    const choice = (text: string, action?: () => unknown) => ({
      text,
      onPress: () => {
        answer(false);
        void action?.();
      },
    });
    const choices = [
      choice('复制名称', copy),
      choice('去查询', () => open('/customer')),
      { text: '继续保存', onPress: () => answer(true) },
      { ...choice('取消'), style: 'cancel' as const },
    ];
    const refuse = () => answer(false);
    showAlert('发现重复客户', same.join('\n'), isLate ? [choice('我知道了')] : choices, {
      onDismiss: refuse,
      onLost: refuse,
    });
  });
}

const SIMILAR = { type: 'warning', title: '检测到可能重复的客户' } as const;
const similarText = (found: DuplicateCheckResult) =>
  `系统里已有相似客户：\n\n${formatDuplicateMessage(found)}`;

const tellOfSimilar = (found: DuplicateCheckResult, { alert }: Screen): Promise<boolean> =>
  alert.showAlert({ ...SIMILAR, message: similarText(found), confirmText: '我知道了' });

async function askAboutSimilar(
  found: DuplicateCheckResult,
  existing: string | null,
  { alert, open }: Screen,
): Promise<boolean> {
  const isConfirmed = await alert.showAlert({
    ...SIMILAR,
    message: `${similarText(found)}\n\n建议打开已有客户继续编辑；确属不同客户再选择「仍要新建」。`,
    confirmText: existing ? '打开已有客户' : '我知道了',
    cancelText: '仍要新建',
    showCancel: true,
  });
  if (isConfirmed) {
    if (existing) open('/customer-create', { editId: existing });
    return false;
  }
  return alert.showAlert({
    type: 'confirm',
    title: '确认仍要新建？',
    message: '这会创建一条新的客户档案，与已有记录可能重复。本次选择会记入操作日志以便追溯。',
    confirmText: '确认新建',
    cancelText: '取消',
    showCancel: true,
  });
}
