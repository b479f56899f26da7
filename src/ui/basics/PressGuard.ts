/** Time the navigator needs to leave a screen after the press that asked for it. */
const SETTLE_MS = 100;
/** Work that ends sooner shows no spinner, so that a refused form doesn't flicker. */
const SPINNER_DELAY_MS = 100;

/** The screen a button stands on, as the navigator gives it. */
type PressScreen = { isFocused(): boolean; addListener(event: 'focus', listener: () => void): () => void };

/**
 * Lets one press through at a time: until the work it began has ended, however it ended, and, when the press led to
 * another screen, until this one is back.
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
