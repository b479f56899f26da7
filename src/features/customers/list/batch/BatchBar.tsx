import { SelectionBar } from '@/ui';

import type { useTransfer } from '../../transfer/useTransfer';
import type { useBatch } from './useBatch';

interface BatchBarProps {
  batch: ReturnType<typeof useBatch>;
  transfer: ReturnType<typeof useTransfer>;
  /** Number of all matching customers; `rowCount` is that of this page. */
  total: number;
  rowCount: number;
  isBusy: boolean;
}

export function BatchBar({ batch, transfer, total, rowCount, isBusy }: BatchBarProps) {
  const { selection } = batch;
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
        // Not awaited, so that the button shows no spinner: deleting has an overlay of its own.
        { label: '删除', tone: 'danger', disabled: isBusy, onPress: () => void batch.handleBatchDelete() },
        { label: '导出', disabled: isBusy, onPress: () => void transfer.handleExportAll() },
        { label: '简约导出', disabled: isBusy, onPress: () => void transfer.handleJianyueExport() },
        { label: '导入', disabled: isBusy, onPress: () => void transfer.handleImport() },
        { label: '路线', onPress: batch.handleBatchRoute },
        { label: '模板', onPress: transfer.handleDownloadTemplate },
        { label: '取消', tone: 'neutral', onPress: batch.handleExitBatchMode },
      ]}
    />
  );
}
