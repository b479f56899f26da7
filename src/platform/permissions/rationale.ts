import { systemAlert } from '../systemAlert';
import type { Rationale } from './types';

export function agreesTo({ title, message, buttonPositive, buttonNegative }: Rationale): Promise<boolean> {
  return new Promise((resolve) => {
    const refuse = () => resolve(false);
    const buttons = [
      { text: buttonNegative, style: 'cancel' as const, onPress: refuse },
      { text: buttonPositive, onPress: () => resolve(true) },
    ];
    systemAlert(title, message, buttons, { onDismiss: refuse });
  });
}
