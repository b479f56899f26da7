/** Whether the app is locked. Only the lock screen sets it; others read it or wait until it is unlocked. */
let locked = false;
const unlockListeners = new Set<() => void>();
const immediateLockListeners = new Set<() => void>();

function tell(listeners: ReadonlySet<() => void>): void {
  for (const listener of [...listeners]) {
    try {
      listener();
    } catch {
      // the other listeners are still called
    }
  }
}

function listenWith(listeners: Set<() => void>) {
  return (listener: () => void): (() => void) => {
    listeners.add(listener);
    return () => void listeners.delete(listener);
  };
}

export const isAppLockedNow = (): boolean => locked;

export function setAppLocked(next: boolean): void {
  if (next === locked) return;
  locked = next;
  if (!locked) tell(unlockListeners);
}

export const onUnlock = listenWith(unlockListeners);
export const onImmediateLock = listenWith(immediateLockListeners);
/** Offered to features; none calls it. */
export const requestImmediateLock = (): void => tell(immediateLockListeners);
