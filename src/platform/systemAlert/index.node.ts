import type { SystemAlertButton, SystemAlertOptions } from './types';

export type ShownAlert = {
  title: string;
  message: string;
  buttons?: SystemAlertButton[];
} & SystemAlertOptions;

/** Every alert shown so far, the latest last. */
export const shownAlerts: ShownAlert[] = [];

export function systemAlert(
  title = '',
  message = '',
  buttons?: SystemAlertButton[],
  options: SystemAlertOptions = {},
): void {
  shownAlerts.push({ title, message, buttons, ...options });
}
