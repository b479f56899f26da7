export type DialogButton = {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  /** Runs after the dialog has closed. */
  onPress?: () => void;
};

export type DialogRequest = {
  title?: string;
  message?: string;
  /** A single "确定" button by default. */
  buttons?: DialogButton[];
  /** Runs when the dialog goes away without a button. */
  onDismiss?: () => void;
  /** Runs when a dialog of the same or a higher priority keeps this one from being answered. */
  onLost?: () => void;
  /** A dialog is dropped when the one on screen has a higher priority; 0 by default. */
  priority?: number;
  /**
   * Only a button press or a dialog of higher priority closes it, and alerts of `useAlert` can't cover it.
   */
  stays?: boolean;
};

export type AlertType = 'success' | 'error' | 'warning' | 'info' | 'confirm' | 'delete';

export type AlertConfig = {
  type?: AlertType;
  title: string;
  message?: string;
  confirmText?: string;
  cancelText?: string;
  showCancel?: boolean;
};
