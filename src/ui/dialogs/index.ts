import { emitDialog } from './emitDialog';
import type { DialogButton, DialogRequest } from './types';

export { emitDialog, registerDialogListener } from './emitDialog';
export type { AlertConfig, DialogButton, DialogRequest } from './types';

type ConfirmOptions = {
  cancelText?: string;
  confirmText?: string;
  /** Draws the confirm button red. */
  danger?: boolean;
  /** Runs when the user presses the cancel button or leaves the dialog. */
  onCancel?: () => void;
  priority?: number;
};

/** Shows a message; callable from anywhere. Without `buttons` it has a single "确定" button. */
export function showAlert(
  title?: string,
  message?: string,
  buttons?: DialogButton[],
  options: Pick<DialogRequest, 'onDismiss' | 'onLost' | 'priority'> = {},
): void {
  emitDialog({ title, message, buttons, ...options });
}

/** Asks the user to confirm an action. */
export function showConfirm(
  title: string,
  message: string,
  onConfirm: () => void,
  { cancelText, confirmText, danger, onCancel, priority }: ConfirmOptions = {},
): void {
  emitDialog({
    title,
    message,
    buttons: [
      { text: cancelText || '取消', style: 'cancel', onPress: onCancel },
      { text: confirmText || '确定', style: danger ? 'destructive' : 'default', onPress: onConfirm },
    ],
    onDismiss: onCancel,
    priority,
  });
}

/** Shows a message that only needs to be acknowledged. */
export function showNotice(title: string, message: string, onPress?: () => void): void {
  emitDialog({ title, message, buttons: [{ text: '确定', style: 'default', onPress }], priority: 0 });
}

/** Displaces everything but a forced update. */
const STANDING_PRIORITY = 50;

/** Shows an important message. Until the user answers it, only a forced update can replace it. */
export function showStandingNotice(title: string, message: string): void {
  emitDialog({ title, message, priority: STANDING_PRIORITY, stays: true });
}

/** Offered to features; none calls it. */
export const CustomAlert = {
  alert: (title: string, message?: string) => showAlert(title, message),
};
