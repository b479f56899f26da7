export type ToastKind = 'success' | 'error' | 'warning' | 'info';

type ToastOptions = {
  kind: ToastKind;
  title?: string;
  text?: string;
  /** Milliseconds on screen. */
  duration?: number;
  /** A tap on the toast; it closes either way. */
  onPress?: () => void;
};

export type Toast = ToastOptions & { id: number; duration: number };

type ToastListener = (toast: Toast) => void;

const TOAST_DURATION = 3000;
let listener: ToastListener | null = null;
let count = 0;

/** Shows a passing result for a moment, from anywhere; the newest takes the place of the one before. */
export function showToast(options: ToastOptions): void {
  count += 1;
  listener?.({ ...options, id: count, duration: options.duration ?? TOAST_DURATION });
}

/** Names the host that draws the toasts, or none. */
export function registerToastListener(next: ToastListener | null): void {
  listener = next;
}
