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

/** Opens the system's date dialog; null if closed without a choice. The time of day stays as in `value`. */
export const pickDate = ({ value, minimum, maximum, signal }: DateChoice): Promise<Date | null> =>
  open({ mode: 'date', value, minimumDate: minimum, maximumDate: maximum }, signal);

/** Opens the system's time dialog; null if closed without a choice. The day stays as in `value`. */
export const pickTime = ({ value, signal }: TimeChoice): Promise<Date | null> =>
  open({ mode: 'time', value, is24Hour: true }, signal);
