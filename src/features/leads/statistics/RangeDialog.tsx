import { useState } from 'react';

import { dateKeyToLocal, toLocalDateKey } from '@/core/lib/dateKeys';
import { BottomSheetDatePicker, CardDialog, PickerField, showAlert } from '@/ui';

import type { RangeChoice } from './LeadStatistics';

type End = 'customStart' | 'customEnd';

interface RangeDialogProps {
  days: Record<End, string>;
  /** Called as soon as a day is picked; "取消" doesn't undo it. */
  onChange: (changes: Partial<RangeChoice>) => void;
  onClose: () => void;
}

export function RangeDialog({ days, onChange, onClose }: RangeDialogProps) {
  const [picking, setPicking] = useState<{ end: End; from: Date } | null>(null);
  const field = (end: End, label: string) => (
    <PickerField
      label={label}
      text={days[end]}
      placeholder="请选择日期"
      icon="calendar-days"
      onPress={() => setPicking({ end, from: dateKeyToLocal(days[end]) ?? new Date() })}
    />
  );
  const confirm = () => {
    if (!days.customStart || !days.customEnd) return showAlert('提示', '请选择开始和结束日期');
    onChange({ rangeKey: 'custom' });
    onClose();
  };
  return (
    <CardDialog
      title="选择日期范围"
      onClose={onClose}
      buttons={[
        { label: '取消', onPress: onClose },
        { label: '确定', onPress: confirm },
      ]}
    >
      {field('customStart', '开始日期')}
      {field('customEnd', '结束日期')}
      {picking && (
        <BottomSheetDatePicker
          visible
          mode="date"
          value={picking.from}
          onConfirm={(day) => {
            setPicking(null);
            onChange({ [picking.end]: toLocalDateKey(day) });
          }}
          onCancel={() => setPicking(null)}
        />
      )}
    </CardDialog>
  );
}
