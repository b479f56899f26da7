import { delay } from '@/core/lib/async';
import { ensureLocationPermission } from '@/core/location/location';
import { keyValue } from '@/platform/keyValue';
import { checkPermission, requestPermission } from '@/platform/permissions';
import type { PermissionKind } from '@/platform/permissions/types';

export const PERMISSIONS_ASKED_KEY = 'first_launch_permissions_asked_v1';

/** Lets the user see the first screen before a dialog covers it. */
const FIRST_AFTER_MS = 1_200;
const BETWEEN_MS = 350;

export type PermissionPrompt = 'notification' | 'location' | 'camera' | 'media' | 'calendar';

const askFor = (kind: PermissionKind) => async () => {
  if (!(await checkPermission(kind))) await requestPermission(kind);
};

export const askNotification = askFor('notifications');
export const askLocation = () => ensureLocationPermission(true);
export const askCamera = askFor('camera');
export const askMedia = askFor('photos');
export const askCalendar = askFor('calendar');

const PROMPTS: [PermissionPrompt, () => Promise<unknown>][] = [
  ['notification', askNotification],
  ['location', askLocation],
  ['camera', askCamera],
  ['media', askMedia],
  ['calendar', askCalendar],
];

/** Asks for all permissions that the app needs later, one after another. Once completed, never asks again. */
export async function askFirstLaunchPermissions(
  skip: readonly PermissionPrompt[],
  isStopped: () => boolean,
): Promise<void> {
  if ((await keyValue.get(PERMISSIONS_ASKED_KEY).catch(() => null)) === '1') return;
  await delay(FIRST_AFTER_MS);
  for (const [prompt, ask] of PROMPTS) {
    if (skip.includes(prompt)) continue;
    if (isStopped()) return;
    await ask().catch(() => undefined);
    if (isStopped()) return;
    await delay(BETWEEN_MS);
  }
  if (!isStopped()) await keyValue.set(PERMISSIONS_ASKED_KEY, '1').catch(() => undefined);
}

/** Offered to features; none calls it. */
export const resetFirstLaunchPermissions = (): Promise<void> =>
  keyValue.remove(PERMISSIONS_ASKED_KEY).catch(() => undefined);
