import { randomBytes, randomInt, randomUUID } from 'node:crypto';

import type { Company } from '../base/company';
import { MINUTE } from '../base/time';
import { type Fields, isFields, textOf } from '../base/values';
import { Refusal } from '../http/refusal';
import { makePuzzle, PIECE_SIZE, PUZZLE_WIDTH } from './puzzle';

const LIFETIME = 5 * MINUTE;
const SMS_PAUSE = MINUTE;
/** The slider's handle may stop this far from the end. */
const SLIDER_SLACK = 5;
/** The piece may lie this far beside the gap. */
const PUZZLE_SLACK = 8;
/** Shortest time in which a hand can drag the piece into place. */
const PUZZLE_MIN_MS = 320;

/**
 * Issued captchas and sent SMS codes. `root` links an SMS code to the drag that it was sent for, so that both
 * are used up together. `sms_outbox` replaces a real SMS service; only tests read it.
 */
export const humanCheckTables = `
  CREATE TABLE human_checks (
    id TEXT PRIMARY KEY,
    root TEXT NOT NULL,
    kind TEXT NOT NULL, -- slider, puzzle, none, sms
    ticket TEXT UNIQUE,
    gap INTEGER,
    phone TEXT,
    sms_code TEXT,
    earned_by TEXT, -- the drag answer that an SMS code was sent for
    used INTEGER NOT NULL DEFAULT 0,
    expires_at INTEGER NOT NULL
  );
  CREATE INDEX human_checks_by_root ON human_checks (root);
  CREATE TABLE sms_outbox (phone TEXT NOT NULL, code TEXT NOT NULL, sent_at INTEGER NOT NULL);
  CREATE INDEX sms_outbox_by_phone ON sms_outbox (phone, sent_at);
`;

interface Check {
  id: string;
  root: string;
  kind: 'slider' | 'puzzle' | 'none' | 'sms';
  gap: number;
  phone: string;
  smsCode: string;
  earnedBy: string | null;
}

/** Returns which kinds of captcha are required. `enabled` without any kind requires none. */
function configured(company: Company) {
  const { enabled, slider, puzzle, sms } = company.settings.get('captcha');
  const graphic = enabled && (slider || puzzle);
  return { enabled: graphic || (enabled && sms), graphic, slider, puzzle, sms };
}

/** Creates a captcha for the sign-in screen. */
export function createCaptcha(company: Company): Fields {
  const { enabled, slider, puzzle, sms } = configured(company);
  const configuration = { enabled, slider, puzzle, sms };
  if (!enabled) return { ...configuration, id: '', ticket: '' };

  const { db, time } = company;
  const id = randomUUID();
  const ticket = randomBytes(16).toString('hex');
  const picture = puzzle ? makePuzzle() : null;
  db.run('DELETE FROM human_checks WHERE expires_at <= ?', time.now());
  db.insert('human_checks', {
    id,
    root: id,
    kind: puzzle ? 'puzzle' : slider ? 'slider' : 'none',
    ticket,
    gap: picture?.gap,
    expires_at: time.now() + LIFETIME,
  });
  if (!picture) return { ...configuration, id, ticket };
  return {
    ...configuration,
    id,
    ticket,
    width: PUZZLE_WIDTH,
    pieceSize: PIECE_SIZE,
    pieceY: picture.pieceY,
    bg: picture.background,
    pieceImg: picture.piece,
  };
}

function isRight(check: Check, code: string, phone: string | null): boolean {
  if (check.kind === 'sms')
    return code === check.earnedBy || (code === check.smsCode && phone === check.phone);
  let drag: unknown;
  try {
    drag = JSON.parse(code);
  } catch {
    return false;
  }
  if (!isFields(drag)) return false;
  const [distance, duration, width] = [drag.distance, drag.durationMs, drag.trackWidth].map((value) =>
    typeof value === 'number' ? value : NaN,
  ) as [number, number, number];
  if (check.kind === 'puzzle')
    return Math.abs(distance - check.gap) <= PUZZLE_SLACK && duration >= PUZZLE_MIN_MS;
  const moved = Array.isArray(drag.track) && drag.track.length >= 2;
  return check.kind === 'slider' && width > 0 && distance >= width - SLIDER_SLACK && duration >= 1 && moved;
}

/**
 * Returns whether the captcha fields of a request are valid. The ticket may belong to a newer captcha than the
 * answer, since the app loads a new captcha before it sends the old answer. A wrong answer always uses up the
 * captcha, a right one only with `useUp`.
 */
function passes({ db, time }: Company, body: Fields, phone: string | null, useUp: boolean): boolean {
  const [id, code, ticket] = [body.captchaId, body.captchaCode, body.captchaTicket].map(textOf);
  const now = time.now();
  if (
    !id ||
    !code ||
    !db.one('SELECT 1 FROM human_checks WHERE ticket = ? AND expires_at > ?', ticket, now)
  ) {
    return false;
  }
  const check = db.one<Check>(
    `SELECT id, root, kind, gap, phone, sms_code AS smsCode, earned_by AS earnedBy
     FROM human_checks WHERE id = ? AND used = 0 AND expires_at > ?`,
    id,
    now,
  );
  if (!check) return false;
  const right = isRight(check, code, phone);
  if (!right || useUp) db.run('UPDATE human_checks SET used = 1 WHERE root = ?', check.root);
  return right;
}

const failed = () => new Refusal(400, '图形验证未通过，请重试', 'CAPTCHA');

/** Checks the captcha of a sign-in, which may also be an SMS code. */
export function requireCaptcha(company: Company, body: Fields): void {
  if (configured(company).enabled && !passes(company, body, textOf(body.phone), true)) throw failed();
}

/** Checks the captcha of requests for which the app sends no SMS code, only a slider or puzzle. */
export function requireGraphicCaptcha(company: Company, body: Fields, useUp: boolean): void {
  if (configured(company).graphic && !passes(company, body, textOf(body.phone), useUp)) throw failed();
}

/** Sends an SMS code and returns the id of the captcha that it solves. */
export function sendSmsCode(company: Company, phone: string, body: Fields): string {
  const { db, time } = company;
  const now = time.now();
  const { graphic } = configured(company);
  if (graphic && !passes(company, body, phone, false)) {
    throw new Refusal(400, '请先完成图形验证', 'SLIDER_REQUIRED');
  }
  if (db.one('SELECT 1 FROM sms_outbox WHERE phone = ? AND sent_at > ?', phone, now - SMS_PAUSE)) {
    throw new Refusal(429, '验证码发送过于频繁，请稍后再试');
  }

  const id = randomUUID();
  const code = String(randomInt(0, 1_000_000)).padStart(6, '0');
  const earnedFrom = graphic
    ? db.one<{ root: string }>('SELECT root FROM human_checks WHERE id = ?', textOf(body.captchaId))
    : undefined;
  db.transaction(() => {
    db.insert('human_checks', {
      id,
      root: earnedFrom?.root ?? id,
      kind: 'sms',
      phone,
      sms_code: code,
      earned_by: graphic ? textOf(body.captchaCode) : null,
      expires_at: now + LIFETIME,
    });
    db.insert('sms_outbox', { phone, code, sent_at: now });
  });
  return id;
}
