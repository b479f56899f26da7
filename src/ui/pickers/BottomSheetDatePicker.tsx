import { useEffect, useEffectEvent, useRef } from 'react';
import { pickDate, pickTime } from '@/platform/dateTimePicker';

type BottomSheetDatePickerProps = {
  visible: boolean;
  mode: 'date' | 'time';
  /** Initially selected date or time. */
  value: Date;
  onConfirm: (chosen: Date) => void;
  onCancel: () => void;
  /** Ignored: the system dialog has its own title. */
  title?: string;
  minimumDate?: Date;
  maximumDate?: Date;
};

/**
 * Asks for a date or a time with the system's dialog. After the answer, set `visible` to false, or change the
 * value or limits to ask again.
 */
export function BottomSheetDatePicker({ visible, ...question }: BottomSheetDatePickerProps) {
  return visible && <OpenDialog {...question} />;
}

type OpenDialogProps = Omit<BottomSheetDatePickerProps, 'visible' | 'title'>;

function OpenDialog({ mode, value, minimumDate, maximumDate, onConfirm, onCancel }: OpenDialogProps) {
  const dialog = useRef<AbortController | null>(null);

  const answer = useEffectEvent((chosen: Date | null) => (chosen ? onConfirm(chosen) : onCancel()));
  const ask = useEffectEvent(async () => {
    // Changed props only take effect after the user has answered the open dialog.
    if (dialog.current) return;
    const { signal } = (dialog.current = new AbortController());
    const choice =
      mode === 'date'
        ? pickDate({ value, minimum: minimumDate, maximum: maximumDate, signal })
        : pickTime({ value, signal });
    const chosen = await choice.catch(() => null);
    if (signal.aborted) return;
    dialog.current = null;
    answer(chosen);
  });

  const [start, earliest, latest] = [value, minimumDate, maximumDate].map((date) => date?.getTime());
  useEffect(() => void ask(), [mode, start, earliest, latest]);
  useEffect(
    () => () => {
      dialog.current?.abort();
      dialog.current = null;
    },
    [],
  );
  return null;
}
