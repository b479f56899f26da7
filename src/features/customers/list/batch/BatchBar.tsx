import { useSafeRouter } from '@/core/navigation/safeRouter';
import { SelectionBar } from '@/ui';

import type { useBatch } from './useBatch';

interface BatchBarProps {
  batch: ReturnType<typeof useBatch>;
  /** Of all customers that match, and of those on this page. */
  total: number;
  rowCount: number;
  isBusy: boolean;
}

export function BatchBar({ batch, total, rowCount, isBusy }: BatchBarProps) {
  const router = useSafeRouter();
  const { selection } = batch;
  const openData = () => router.push('/wifi-sync');
  return (
    <SelectionBar
      marks={[
        {
          label: `全选所有页${total > rowCount ? `（${total}）` : ''}`,
          checked: selection.hasAll,
          onPress: batch.handleSelectAll,
        },
        {
          label: `选本页（${rowCount}）`,
          checked: selection.hasPage,
          onPress: batch.handleSelectCurrentPage,
        },
      ]}
      count={`已选 ${selection.ids.size} 项`}
      actions={[
        { label: '复制', onPress: batch.handleBatchCopy },
        // Busy is what follows the question, and that has a cover of its own.
        { label: '删除', tone: 'danger', disabled: isBusy, onPress: () => void batch.handleBatchDelete() },
        { label: '导出', disabled: isBusy, onPress: openData },
        { label: '简约导出', disabled: isBusy, onPress: openData },
        { label: '导入', disabled: isBusy, onPress: openData },
        { label: '路线', onPress: batch.handleBatchRoute },
        { label: '模板', onPress: openData },
        { label: '取消', tone: 'neutral', onPress: batch.handleExitBatchMode },
      ]}
    />
  );
}
