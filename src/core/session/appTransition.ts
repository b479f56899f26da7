/**
 * After a sign-out or a forced update, the user is about to see a sign-in screen or the installer. For this
 * time, the app opens neither the camera nor the update prompt by itself.
 */
const DEFAULT_LENGTH_MS = 90_000;
const SHORTEST_LENGTH_MS = 1_000;

type Timer = ReturnType<typeof setTimeout>;

let reason: string | null = null;
let endsAt = 0;
let cameraOpenTimer: Timer | null = null;

export function markAppTransition(why: string, lengthMs = DEFAULT_LENGTH_MS): void {
  reason = why;
  endsAt = Date.now() + Math.max(SHORTEST_LENGTH_MS, lengthMs);
  cancelCameraOpenTimer();
}

export function isAppTransitionActive(): boolean {
  if (reason !== null && Date.now() >= endsAt) reason = null;
  return reason !== null;
}

/** Offered to features; none calls these two. */
export const getAppTransitionReason = (): string | null => (isAppTransitionActive() ? reason : null);

export function clearAppTransition(): void {
  reason = null;
  endsAt = 0;
}

/** Remembers the timer that opens the camera, and cancels an earlier one. */
export function registerCameraOpenTimer(timer: Timer): void {
  cancelCameraOpenTimer();
  cameraOpenTimer = timer;
}

export function cancelCameraOpenTimer(): void {
  if (cameraOpenTimer !== null) clearTimeout(cameraOpenTimer);
  cameraOpenTimer = null;
}
