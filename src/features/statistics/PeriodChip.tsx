import { useState } from 'react';

import { CardDialog, Chip, hues, PickList } from '@/ui';

interface PeriodChipProps<Period extends string> {
  /** Labels by period, in display order. */
  labels: Record<Period, string>;
  value: Period;
  onChange: (period: Period) => void;
}

/** Shows the selected period, highlighted unless it is `all`. A tap opens the list of periods. */
export function PeriodChip<Period extends string>({ labels, value, onChange }: PeriodChipProps<Period>) {
  const [isChoosing, setChoosing] = useState(false);
  return (
    <>
      <Chip
        label={labels[value]}
        icon="calendar-days"
        selected={value !== 'all'}
        colors={{ bg: hues.primary.tint, text: hues.primary.strong }}
        onPress={() => setChoosing(true)}
      />
      {isChoosing && (
        <CardDialog title="选择统计时间范围" onClose={() => setChoosing(false)}>
          <PickList
            inline
            items={Object.entries<string>(labels).map(([period, label]) => ({ value: period, label }))}
            selected={[value]}
            onChange={([chosen]) => {
              setChoosing(false);
              onChange(chosen as Period);
            }}
          />
        </CardDialog>
      )}
    </>
  );
}
