import { useState } from 'react';

import { dateKeyToLocal, toLocalDateKey } from '@/core/lib/dateKeys';
import { chineseDateWithWeekday, formatDateDisplay, timeText } from '@/core/lib/dateText';
import { BottomSheetDatePicker, PickerField, type PickerFieldProps } from '@/ui/pickers';

type FieldProps = Pick<
  PickerFieldProps,
  'label' | 'required' | 'text' | 'placeholder' | 'locked' | 'tight' | 'error'
> & {
  /** "2026-03-05" or "09:07"; an empty string when nothing is chosen. */
  value: string;
  onChange: (value: string) => void;
  /** Common choices below the field: "明天". */
  quick?: readonly { label: string; value: string }[];
  /**
   * Milliseconds to ignore taps after any date or time dialog has closed: the same tap may reach this field.
   */
  restMs?: number;
};

let closedAt = 0;
const noteClosing = () => void (closedAt = Date.now());
const hasRested = (restMs: number) => Date.now() - closedAt >= restMs;

export type DateFieldProps = FieldProps & {
  minimum?: string;
  /** Shows the date as "2026-03-05", for a field that shares its row with another. */
  short?: boolean;
  /** Leaves out the weekday. */
  plain?: boolean;
};

export function DateField({ minimum, short, plain, ...field }: DateFieldProps) {
  const { value } = field;
  return (
    <MomentField
      {...field}
      mode="date"
      moment={dateKeyToLocal(value)}
      text={field.text ?? (short ? value : plain ? formatDateDisplay(value) : chineseDateWithWeekday(value))}
      write={toLocalDateKey}
      minimumDate={dateKeyToLocal(minimum) ?? undefined}
    />
  );
}

export function TimeField(field: FieldProps) {
  return (
    <MomentField
      {...field}
      mode="time"
      moment={timeToday(field.value)}
      text={field.text ?? field.value}
      write={timeText}
    />
  );
}

function timeToday(time: string): Date | null {
  const parts = /^(\d{1,2}):(\d{2})$/.exec(time);
  if (!parts) return null;
  const date = new Date();
  date.setHours(Number(parts[1]), Number(parts[2]), 0, 0);
  return date;
}

type MomentFieldProps = FieldProps & {
  mode: 'date' | 'time';
  moment: Date | null;
  text: string;
  write: (chosen: Date) => string;
  minimumDate?: Date;
};

function MomentField({
  value,
  onChange,
  quick,
  mode,
  moment,
  write,
  minimumDate,
  restMs = 0,
  ...field
}: MomentFieldProps) {
  const [isOpen, setOpen] = useState(false);
  const close = () => {
    setOpen(false);
    noteClosing();
  };
  return (
    <>
      <PickerField
        {...field}
        icon={field.locked ? 'lock' : mode === 'date' ? 'calendar-days' : 'clock'}
        onPress={() => hasRested(restMs) && setOpen(true)}
        quick={quick?.map((choice) => ({
          label: choice.label,
          selected: choice.value === value,
          onPress: () => onChange(choice.value),
        }))}
      />
      <BottomSheetDatePicker
        visible={isOpen}
        mode={mode}
        value={moment ?? new Date()}
        minimumDate={minimumDate}
        onConfirm={(chosen) => {
          close();
          onChange(write(chosen));
        }}
        onCancel={close}
      />
    </>
  );
}
