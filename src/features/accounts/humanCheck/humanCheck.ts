import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { delay } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { jsonRecord } from '@/core/storage/jsonEntry';

import type { CaptchaAnswer } from './drag';

/**
 * The backend's check that the user is a person: a slider or puzzle to drag, an SMS code, both, or nothing. The
 * app only collects the answer; the backend judges it.
 */

/** In the backend's format; any field may be missing. */
export interface CaptchaConfig {
  enabled?: boolean;
  puzzle?: boolean;
  slider?: boolean;
  sms?: boolean;
  id?: string;
  ticket?: string;
  width?: number;
  pieceSize?: number;
  pieceY?: number;
  bg?: string;
  pieceImg?: string;
}

export interface CheckState {
  /** Changes with each new check, so that its controls start over. */
  serial: number;
  /** The next check is loading, and the current one is no longer valid. */
  isLoading: boolean;
  failed: boolean;
  enabled: boolean;
  graphic: 'slider' | 'puzzle' | null;
  /** Whether an SMS code is offered. */
  sms: boolean;
  id: string;
  ticket: string;
  /** The drag that solved the slider or puzzle; null until then. */
  drag: CaptchaAnswer | null;
  /** The two pictures of the puzzle, with sizes and position in pixels. */
  puzzle: { width: number; pieceSize: number; pieceY: number; background: string; piece: string };
  smsCode: string;
  smsSent: boolean;
  /** Seconds until another SMS code can be requested. */
  smsCountdown: number;
}

/** Values of a check that the user hasn't started. */
const FRESH = { id: '', ticket: '', drag: null, smsCode: '', smsSent: false, smsCountdown: 0 };
const NO_CHECK = { ...FRESH, enabled: true, graphic: null, sms: false, failed: false, isLoading: false };

const START: CheckState = {
  ...NO_CHECK,
  serial: 0,
  graphic: 'slider',
  isLoading: true,
  puzzle: { width: 320, pieceSize: 48, pieceY: 0, background: '', piece: '' },
};

/** The kind of the last check, so that its controls can be shown before the backend has answered. */
const lastKind = jsonRecord<Partial<Pick<CheckState, 'graphic' | 'sms'>>>('human_check_kind');

/** Shorter than the five minutes after which the backend discards a check. */
const LIFETIME_MS = 270_000;
/** The result of a finished drag may still be in flight. */
const AFTER_DRAG_MS = 1000;
/** Pauses after the first and the second failed attempt to load a check. */
const PAUSES_MS = [400, 900];
/** If the backend doesn't respond, the next attempt starts after this time. */
const NO_ANSWER_MS = 15_000;
const SMS_PAUSE_S = 60;

type CheckFields = { captchaId: string; captchaCode: string; captchaTicket: string } | Record<string, never>;

/** Returns what a sign-in sends for the check; null while it isn't solved. */
export function captchaPayload(state: CheckState): CheckFields | null {
  if (!state.enabled) return {};
  const smsCode = state.sms && state.smsSent ? state.smsCode.trim() : '';
  const captchaCode = smsCode || (state.graphic && state.drag && JSON.stringify(state.drag));
  return captchaCode ? { captchaId: state.id, captchaCode, captchaTicket: state.ticket } : null;
}

/** Explains why no SMS code was sent. */
interface SmsRefusal {
  title: string;
  text: string;
}

async function askForCheck(): Promise<CaptchaConfig | null> {
  const answer = await apiFetch('/api/v1/auth/captcha', { timeLimitMs: NO_ANSWER_MS });
  return (await readEnvelope<CaptchaConfig>(answer)).data ?? null;
}

/** The human check of a single screen. */
export class HumanCheck extends Watched<CheckState> {
  private isSending = false;
  /** Start of the check's lifetime. */
  private begunAt = Date.now();
  private draggedUntil = 0;

  constructor() {
    super(START);
  }

  private renew(changes: Partial<CheckState>): void {
    this.change({ ...NO_CHECK, serial: this.current().serial + 1, ...changes });
  }

  /** Loads a new check. Never fails. If several loads overlap, the last answer applies. */
  async loadCaptcha(): Promise<void> {
    const { serial, ticket } = this.current();
    if (serial === 0) void this.recallKind();
    this.change({ ...FRESH, serial: serial + 1, ticket, isLoading: true });
    this.draggedUntil = 0;
    for (let attempt = 0; ; attempt++) {
      this.begunAt = Date.now();
      try {
        if (this.applyCaptchaConfig(await askForCheck())) return;
      } catch {
        // The next attempt follows after a pause.
      }
      const pause = PAUSES_MS[attempt];
      if (pause === undefined) break;
      await delay(pause);
    }
    // Another load may have succeeded meanwhile.
    if (this.current().isLoading) this.renew({ failed: true, ticket });
  }

  private async recallKind(): Promise<void> {
    const kind = await lastKind.read();
    if (this.current().isLoading) this.change(kind);
  }

  /** Must be called every few seconds. Replaces a check that the backend is about to discard. */
  readonly renewWhenOld = async (): Promise<void> => {
    const now = Date.now();
    if (now - this.begunAt >= LIFETIME_MS && now >= this.draggedUntil) await this.loadCaptcha();
  };

  /** Notes whether the user is dragging. The check isn't replaced meanwhile. */
  readonly setDragged = (isDragged: boolean): void => {
    this.draggedUntil = isDragged ? Infinity : Date.now() + AFTER_DRAG_MS;
  };

  /** Returns a new ticket, since an SMS code stays valid longer than the ticket it was requested with. */
  async newTicket(): Promise<string> {
    const check = await askForCheck().catch(() => null);
    return check?.ticket || this.current().ticket;
  }

  /** Returns false when the value isn't a configuration. */
  applyCaptchaConfig(config: unknown): boolean {
    if (config === null || typeof config !== 'object') return false;
    const { enabled, puzzle, slider, sms, id, ticket, ...picture } = config as CaptchaConfig;
    if (enabled === false) {
      void lastKind.write({ graphic: null, sms: false }).catch(() => undefined);
      this.renew({ enabled: false });
      return true;
    }
    const kind = {
      graphic: puzzle === true ? 'puzzle' : slider === false ? null : 'slider',
      sms: sms === true,
    } as const;
    void lastKind.write(kind).catch(() => undefined);
    this.renew({
      ...kind,
      id: id ?? '',
      ticket: ticket ?? '',
      puzzle: {
        width: picture.width || START.puzzle.width,
        pieceSize: picture.pieceSize || START.puzzle.pieceSize,
        pieceY: picture.pieceY ?? 0,
        background: picture.bg ?? '',
        piece: picture.pieceImg ?? '',
      },
    });
    return true;
  }

  /** Stores a drag that looks right on this phone. The backend makes the decision. */
  readonly markLocalOk = (drag: CaptchaAnswer): void => {
    this.setDragged(false);
    this.change({ drag });
  };

  readonly typeSmsCode = (smsCode: string): void => this.change({ smsCode });

  /** Counts down by one second. Must be called once a second while the countdown runs. */
  readonly countDown = (): void =>
    this.change({ smsCountdown: Math.max(0, this.current().smsCountdown - 1) });

  /** Requests an SMS code. Returns null on success, and while an earlier request is in flight. */
  async requestSms(phone: string): Promise<SmsRefusal | null> {
    if (this.isSending) return null;
    this.isSending = true;
    try {
      return await this.postSms(phone);
    } catch {
      return { title: '网络错误', text: '请确认后端服务可用' };
    } finally {
      this.isSending = false;
    }
  }

  private async postSms(phone: string): Promise<SmsRefusal | null> {
    const { serial, graphic, id, drag, ticket, smsSent } = this.current();
    const begunAt = Date.now();
    const answer = await apiFetch('/api/v1/auth/sms-code', {
      method: 'POST',
      body: JSON.stringify({
        phone,
        ...(graphic && { captchaId: id, captchaCode: drag ? JSON.stringify(drag) : '' }),
        captchaTicket: smsSent ? await this.newTicket() : ticket,
      }),
    });
    const { code, error, msg, data } = await readEnvelope<{ id?: string }>(answer);
    if (answer.ok) {
      // The code belongs to the check for which it was requested, not to one loaded since.
      if (this.current().serial === serial) {
        this.begunAt = begunAt;
        this.change({ id: data?.id ?? '', smsSent: true, smsCountdown: SMS_PAUSE_S });
      }
      return null;
    }
    if (code === 'SLIDER_REQUIRED') void this.loadCaptcha();
    return { title: '获取验证码失败', text: error || msg || '请稍后重试' };
  }
}
