import { DateField } from '@/core/fields/DateField';
import { BottomSheet, showAlert } from '@/ui';

import type { CustomerFilter } from './filter';

interface DateRangeSheetProps {
  start: string;
  end: string;
  /** Called for each day as soon as it is chosen. */
  onChange: (days: Partial<Pick<CustomerFilter, 'customStartDate' | 'customEndDate'>>) => unknown;
  onClose: () => void;
}

export function DateRangeSheet({ start, end, onChange, onClose }: DateRangeSheetProps) {
  const handleCustomDateConfirm = () => {
    if (start && end) onClose();
    else showAlert('提示', '请选择开始和结束日期');
  };
  return (
    <BottomSheet
      title="选择日期范围"
      onClose={onClose}
      footer={[
        { label: '取消', onPress: onClose },
        { label: '确定', onPress: handleCustomDateConfirm },
      ]}
    >
      <DateField label="开始日期" value={start} onChange={(day) => void onChange({ customStartDate: day })} />
      <DateField label="结束日期" value={end} onChange={(day) => void onChange({ customEndDate: day })} />
    </BottomSheet>
  );
}
