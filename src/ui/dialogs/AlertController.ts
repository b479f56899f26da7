import { CardSlot } from './CardSlot';
import { isNoticeStanding } from './standingNotice';
import type { AlertConfig } from './types';

export const ALERT_FADE_MS = 150;

export type OpenAlert = { config: AlertConfig; answer: (yes: boolean) => void };

/** Holds the one alert with an icon (`useAlert`), and sees that every caller gets an answer. */
export class AlertController {
  private readonly card: CardSlot<OpenAlert>;

  constructor(draw: (alert: OpenAlert | null) => void) {
    this.card = new CardSlot(draw, ALERT_FADE_MS);
  }

  /**
   * Resolves after the alert has closed. Resolves to false when another alert replaces this one, or when it
   * would cover a standing notice.
   */
  readonly ask = (config: AlertConfig): Promise<boolean> =>
    new Promise((answer) => {
      if (isNoticeStanding()) return answer(false);
      this.card.held?.answer(false);
      this.card.hold({ config, answer });
    });

  readonly giveWay = (): void => {
    if (this.card.held) this.answer(this.card.held, false);
  };

  /** Called on unmount, when the user can no longer answer. */
  readonly close = (): void => this.card.held?.answer(false);

  answer(alert: OpenAlert, yes: boolean): void {
    if (alert !== this.card.held) return;
    this.card.fadeOut(() => alert.answer(yes));
  }
}
