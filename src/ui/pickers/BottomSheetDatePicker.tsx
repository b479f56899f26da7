import { useEffect, useEffectEvent, useRef } from 'react';
import { pickDate, pickTime } from '@/platform/dateTimePicker';

type BottomSheetDatePickerProps = {
  visible: boolean;
  mode: 'date' | 'time';
  /** Where the dialog starts. */
  value: Date;
  onConfirm: (chosen: Date) => void;
  onCancel: () => void;
  /** The platform's dialog has a title of its own. */
  title?: string;
  minimumDate?: Date;
  maximumDate?: Date;
};

/**
 * Asks for a day or a time of day with the platform's own dialog. After an answer the caller takes `visible` back, or
 * gives another value or other bounds, and is asked for the next one.
 */
export function BottomSheetDatePicker({ visible, ...question }: BottomSheetDatePickerProps) {
  return visible && <OpenDialog {...question} />;
}

type OpenDialogProps = Omit<BottomSheetDatePickerProps, 'visible' | 'title'>;

function OpenDialog({ mode, value, minimumDate, maximumDate, onConfirm, onCancel }: OpenDialogProps) {
  const dialog = useRef<AbortController | null>(null);

  const answer = useEffectEvent((chosen: Date | null) => (chosen ? onConfirm(chosen) : onCancel()));
  const ask = useEffectEvent(async () => {
    // What changes while the user still chooses has to wait for the answer.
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
