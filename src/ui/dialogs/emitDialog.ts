import { systemAlert } from '@/platform/systemAlert';
import type { DialogRequest } from './types';

type DialogListener = (request: DialogRequest) => void;

let listener: DialogListener | null = null;

/** Registers the host that shows the dialogs. Without one, the system's alert is used. */
export function registerDialogListener(next?: DialogListener | null): void {
  listener = next ?? null;
}

export function emitDialog(request: DialogRequest): void {
  if (listener) listener(request);
  else {
    const { title, message, buttons, onDismiss } = request;
    systemAlert(title, message, buttons?.length ? buttons : undefined, { onDismiss });
  }
}
