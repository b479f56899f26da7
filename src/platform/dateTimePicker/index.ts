import { type AndroidNativeProps, DateTimePickerAndroid } from '@react-native-community/datetimepicker';

import type { DateChoice, TimeChoice } from './types';

const open = (options: AndroidNativeProps, signal?: AbortSignal): Promise<Date | null> =>
  new Promise((resolve, reject) => {
    DateTimePickerAndroid.open({
      ...options,
      onValueChange: (_event, date) => resolve(date),
      onDismiss: () => resolve(null),
      onError: reject,
    });
    signal?.addEventListener('abort', () => void DateTimePickerAndroid.dismiss(options.mode));
  });

/** The system's calendar; null when it was left without a choice. The time of day stays as in `value`. */
export const pickDate = ({ value, minimum, maximum, signal }: DateChoice): Promise<Date | null> =>
  open({ mode: 'date', value, minimumDate: minimum, maximumDate: maximum }, signal);

/** The system's clock; the day stays as in `value`. */
export const pickTime = ({ value, signal }: TimeChoice): Promise<Date | null> =>
  open({ mode: 'time', value, is24Hour: true }, signal);
