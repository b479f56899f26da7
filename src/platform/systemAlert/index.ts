import { Alert } from 'react-native';

import type { SystemAlertButton, SystemAlertOptions } from './types';

/** Shows a system alert, for messages that come while the app can't show dialogs of its own. */
export function systemAlert(
  title = '',
  message = '',
  buttons?: SystemAlertButton[],
  { onDismiss }: SystemAlertOptions = {},
): void {
  Alert.alert(title, message, buttons, { cancelable: true, onDismiss });
}
