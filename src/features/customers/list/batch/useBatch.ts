import { useEffect, useRef, useState } from 'react';

import { reasonOf } from '@/core/lib/errors';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { copyText } from '@/platform/clipboard';
import { deleteCustomers } from '@/records/removal';
import { useAlert } from '@/ui';

import type { CustomerCardItem } from '../cards/cardItem';
import type { CustomerList } from '../CustomerList';
import { deselect, NOTHING_SELECTED, toggleCustomer, toggleMany, withBackendIds } from './selection';

const block = ({ shop_sign_name, contact_name, phone, route, address }: CustomerCardItem) =>
  [`门头：${shop_sign_name}`, `联系人：${contact_name}`, `电话：${phone}`, `地址：${route}${address}`].join(
    '\n',
  );

const idsOf = (rows: readonly CustomerCardItem[]) => rows.map(({ id }) => id);

/** Returns the selection of several customers and the actions on them. */
export function useBatch(list: CustomerList, runDelete: RunDelete) {
  const router = useSafeRouter();
  const { showSuccess, showError, showWarning, showConfirm } = useAlert();
  const [batchMode, setBatchMode] = useState(false);
  const [selection, setSelection] = useState(NOTHING_SELECTED);
  useEffect(
    () => list.subscribe(() => setSelection((present) => withBackendIds(present, list.matchingIds))),
    [list],
  );

  const setMode = (isOn: boolean) => {
    setBatchMode(isOn);
    setSelection(NOTHING_SELECTED);
  };
  const handleExitBatchMode = () => setMode(false);

  const handleBatchCopy = async () => {
    const chosen = list.current().rows.filter(({ id }) => selection.ids.has(id));
    if (chosen.length === 0) return void showWarning('请先选择客户');
    try {
      await copyText(chosen.map(block).join('\n---\n'));
    } catch {
      return void showError('复制失败');
    }
    void showSuccess('复制成功', `已复制${chosen.length}条客户信息`);
  };

  const deleteAll = async (ids: readonly string[]) => {
    const before = list.matchingIds();
    try {
      await deleteCustomers(ids);
    } catch (error) {
      console.error('Batch delete error:', error);
      void showError('批量删除失败', reasonOf(error, '请重试'));
      // Some customers may be gone all the same: deleted just now, or earlier by a colleague.
      void list.refresh('changed').then(() => {
        const left = new Set(list.matchingIds());
        setSelection((present) =>
          deselect(
            present,
            before.filter((id) => !left.has(id)),
          ),
        );
      });
      return;
    }
    void showSuccess('删除成功', `已删除 ${ids.length} 个客户`);
    handleExitBatchMode();
    void list.refresh('changed');
  };
  const handleBatchDelete = () =>
    runDelete(async () => {
      const ids = [...selection.ids];
      if (ids.length === 0) return void showWarning('请先选择要删除的客户');
      const question = `确定要删除选中的 ${ids.length} 个客户吗？`;
      if (await showConfirm('确认批量删除', question, { danger: true })) return () => deleteAll(ids);
    });

  const handleBatchRoute = () => {
    const customerIds = [...selection.ids].join(',');
    if (!customerIds) return void showWarning('请先选择客户');
    handleExitBatchMode();
    router.push('/today-route', { customerIds });
  };

  return {
    batchMode,
    selection,
    handleMultiSelectEdit: () => setMode(true),
    handleExitBatchMode,
    toggle: (id: string) =>
      setSelection((present) => toggleCustomer(present, id, idsOf(list.current().rows), list.matchingIds())),
    handleSelectAll: async () => {
      const all = await list.allMatchingIds();
      setSelection((present) =>
        toggleMany(present, 'hasAll', all.length > 0 ? all : idsOf(list.current().rows)),
      );
    },
    handleSelectCurrentPage: () =>
      setSelection((present) => toggleMany(present, 'hasPage', idsOf(list.current().rows))),
    handleBatchCopy,
    handleBatchDelete,
    handleBatchRoute,
  };
}

/** Calls `ask`, and runs the work that it returns, if any, while an overlay is shown. */
export type RunDelete = (ask: () => Promise<(() => Promise<void>) | void>) => Promise<void>;

/** Runs one deletion at a time, whether of one customer or of many. */
export function useDeleting(): { isDeleting: boolean; runDelete: RunDelete } {
  const guard = useRef(false);
  const [isDeleting, setDeleting] = useState(false);
  const runDelete: RunDelete = async (ask) => {
    if (guard.current) return;
    const work = await ask();
    if (!work || guard.current) return;
    guard.current = true;
    setDeleting(true);
    await work().finally(() => {
      guard.current = false;
      setDeleting(false);
    });
  };
  return { isDeleting, runDelete };
}
