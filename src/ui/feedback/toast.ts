export type ToastKind = 'success' | 'error' | 'warning' | 'info';

type ToastOptions = {
  kind: ToastKind;
  title?: string;
  text?: string;
  /** Milliseconds on screen. */
  duration?: number;
  /** Runs when the user taps the toast, which also closes it. */
  onPress?: () => void;
};

export type Toast = ToastOptions & { id: number; duration: number };

type ToastListener = (toast: Toast) => void;

const TOAST_DURATION = 3000;
let listener: ToastListener | null = null;
let count = 0;

/** Shows a short message for a moment; callable from anywhere. A new toast replaces the current one. */
export function showToast(options: ToastOptions): void {
  count += 1;
  listener?.({ ...options, id: count, duration: options.duration ?? TOAST_DURATION });
}

/** Registers the host that shows the toasts; null removes it. */
export function registerToastListener(next: ToastListener | null): void {
  listener = next;
}
