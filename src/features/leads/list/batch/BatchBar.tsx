import { useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { SelectionBar } from '@/ui';

import { type LeadList, PAGE_SIZE } from '../LeadList';
import { BatchEditDialog } from './BatchEditDialog';
import { areAllSelected, type LeadBatch } from './LeadBatch';

interface BatchBarProps {
  list: LeadList;
  batch: LeadBatch;
  onLookUp: () => void;
}

export function BatchBar({ list, batch, onLookUp }: BatchBarProps) {
  const { matches, rows } = useWatched(list);
  const { selected } = useWatched(batch);
  const [isEditing, setEditing] = useState(false);
  const [hasAll, hasPage, total] = [
    areAllSelected(selected, matches),
    areAllSelected(selected, rows),
    matches.length,
  ];
  return (
    <>
      <SelectionBar
        marks={[
          {
            label: hasAll ? '取消全选所有页' : `全选所有页${total > PAGE_SIZE ? `（${total}）` : ''}`,
            checked: hasAll,
            onPress: batch.toggleAllPages,
          },
          {
            label: hasPage ? '取消本页' : `选本页（${rows.length}）`,
            checked: hasPage,
            onPress: batch.togglePage,
          },
        ]}
        count={`已选 ${selected.size} 项${total > 0 ? ` / 共 ${total} 项` : ''}`}
        actions={[
          { label: '填写字段', onPress: () => setEditing(true) },
          { label: '工商信息', onPress: onLookUp },
          { label: '删除', tone: 'danger', onPress: batch.handleBatchDeleteLeads },
          { label: '取消', tone: 'neutral', onPress: () => batch.setMode(false) },
        ]}
      />
      {isEditing && (
        <BatchEditDialog
          onApply={(field, value) => batch.handleBatchEditLeads(field, value)}
          onClose={() => setEditing(false)}
        />
      )}
    </>
  );
}
