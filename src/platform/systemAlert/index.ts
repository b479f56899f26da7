import { Alert } from 'react-native';

import type { SystemAlertButton, SystemAlertOptions } from './types';

/** The system's own alert, for messages that come while the app has no dialogs of its own on screen. */
export function systemAlert(
  title = '',
  message = '',
  buttons?: SystemAlertButton[],
  { onDismiss }: SystemAlertOptions = {},
): void {
  Alert.alert(title, message, buttons, { cancelable: true, onDismiss });
}
