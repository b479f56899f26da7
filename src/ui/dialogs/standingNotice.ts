/** Whether a notice is on screen that stays until it is answered. Alerts of `useAlert` give way to it. */
let isStanding = false;
const listeners = new Set<() => void>();

export const isNoticeStanding = (): boolean => isStanding;

export function setNoticeStanding(stands: boolean): void {
  const isNew = stands && !isStanding;
  isStanding = stands;
  if (isNew) listeners.forEach((listener) => listener());
}

export function onStandingNotice(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}
