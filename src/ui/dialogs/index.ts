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

/** Puts a message before the user, from anywhere; without buttons there is one "确定". */
export function showAlert(
  title?: string,
  message?: string,
  buttons?: DialogButton[],
  options: Pick<DialogRequest, 'onDismiss' | 'onLost' | 'priority'> = {},
): void {
  emitDialog({ title, message, buttons, ...options });
}

/** Asks before something is done. */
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

/** Says something that only wants to be read. */
export function showNotice(title: string, message: string, onPress?: () => void): void {
  emitDialog({ title, message, buttons: [{ text: '确定', style: 'default', onPress }], priority: 0 });
}

/** Displaces everything but a forced update. */
const STANDING_PRIORITY = 50;

/** Says what the user has to know before anything else: nothing covers it or takes its place until it is answered. */
export function showStandingNotice(title: string, message: string): void {
  emitDialog({ title, message, priority: STANDING_PRIORITY, stays: true });
}

/** Offered to features; none calls it. */
export const CustomAlert = {
  alert: (title: string, message?: string) => showAlert(title, message),
};
