/** Time the navigator needs to leave a screen after the press that asked for it. */
const SETTLE_MS = 100;
/** Delay before the spinner appears, so that a form that is rejected at once doesn't flicker. */
const SPINNER_DELAY_MS = 100;

/** The navigation object of the screen that a button is on. */
type PressScreen = { isFocused(): boolean; addListener(event: 'focus', listener: () => void): () => void };

/**
 * Ignores further presses until the work started by the first one has finished or failed. If the press opened
 * another screen, presses are ignored until the user returns.
 */
export class PressGuard {
  private held = false;

  press(action: () => unknown, screen?: PressScreen, showBusy?: (busy: boolean) => void): void {
    if (this.held) return;
    this.held = true;
    let work: unknown;
    try {
      work = action();
    } finally {
      if (!(work instanceof Promise)) this.settle(screen);
    }
    if (!(work instanceof Promise)) return;
    const spinner = setTimeout(() => showBusy?.(true), SPINNER_DELAY_MS);
    void work.finally(() => {
      clearTimeout(spinner);
      showBusy?.(false);
      this.settle(screen);
    });
  }

  private settle(screen?: PressScreen): void {
    setTimeout(() => {
      if (!screen || screen.isFocused()) {
        this.held = false;
        return;
      }
      const stop = screen.addListener('focus', () => {
        stop();
        this.held = false;
      });
    }, SETTLE_MS);
  }
}
