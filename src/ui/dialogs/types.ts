export type DialogButton = {
  text: string;
  style?: 'default' | 'cancel' | 'destructive';
  /** Runs after the dialog has closed. */
  onPress?: () => void;
};

export type DialogRequest = {
  title?: string;
  message?: string;
  /** None: one button "确定". */
  buttons?: DialogButton[];
  /** Runs when the dialog goes away without a button. */
  onDismiss?: () => void;
  /** Runs when a dialog of the same or a higher priority keeps this one from being answered. */
  onLost?: () => void;
  /** A lower priority than that of the dialog on screen is dropped; 0 unless given. */
  priority?: number;
  /** Only a button or a higher priority takes it away, and no typed alert covers it. */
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
