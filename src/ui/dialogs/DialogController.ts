import { CardSlot } from './CardSlot';
import { setNoticeStanding } from './standingNotice';
import type { DialogButton, DialogRequest } from './types';

export const DIALOG_FADE_MS = 120;
/** Delay between the press of a button and its action, so that the card can fade out. */
const ACTION_DELAY_MS = 120;

/**
 * Decides which of the requested dialogs is on screen. There is no queue: a request is shown, replaces the one on
 * screen, or is lost to one of higher priority.
 */
export class DialogController {
  private readonly card: CardSlot<DialogRequest>;

  constructor(draw: (request: DialogRequest | null) => void) {
    this.card = new CardSlot(draw, DIALOG_FADE_MS);
  }

  readonly accept = (request: DialogRequest): void => {
    const { held } = this.card;
    const ahead = held ? priorityOf(request) - priorityOf(held) : 0;
    const isShown = ahead > 0 || (ahead === 0 && !held?.stays);
    if (ahead > 0) dismissed(held);
    if (isShown) {
      this.card.hold(request);
      setNoticeStanding(request.stays === true);
    }
    (isShown ? held : request)?.onLost?.();
  };

  private fadeOut(then: () => void): void {
    this.card.fadeOut(then);
    setNoticeStanding(false);
  }

  /** Handles the press of a button on the dialog on screen; only the first counts. */
  press(request: DialogRequest, button: DialogButton): void {
    if (request !== this.card.held) return;
    this.fadeOut(() => {});
    setTimeout(() => button.onPress?.(), ACTION_DELAY_MS);
  }

  dismiss(request: DialogRequest): void {
    if (request !== this.card.held || request.stays) return;
    this.fadeOut(() => dismissed(request));
  }
}

const priorityOf = (request: DialogRequest): number => request.priority ?? 0;

/** Calls `onDismiss` and ignores errors, since no caller waits for it. */
function dismissed(request: DialogRequest | null): void {
  try {
    request?.onDismiss?.();
  } catch {
    // The dialog closes regardless.
  }
}
