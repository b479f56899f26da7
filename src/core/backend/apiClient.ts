import { API_BASE } from '@/config';
import { sharedRun } from '@/core/lib/async';
import { joinBytes } from '@/core/lib/bytes';
import { getDeviceId, getDeviceModel, getDeviceOs, getDeviceType } from '@/core/session/deviceIdentity';
import {
  clearNetSession,
  clearSessionRemains,
  getNetRefreshToken,
  getNetToken,
  getNetUser,
  saveNetSession,
  saveNetSessionExpiry,
  sessionMark,
} from '@/core/session/netToken';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { deviceInfo } from '@/platform/deviceInfo';
import { unstored } from '@/platform/httpCache';
import { textOf } from '@/platform/utf8';

import { readEnvelope } from './envelope';
import { noteAnswer } from './reachability';

export const BASE = API_BASE;
export const getApiBase = (): string => BASE;

/** So long a screen waits for the backend before it shows what is known without it. */
export const SCREEN_WAITS_MS = 1_000;
/** A dead line must not leave anybody waiting for long. */
const FIRST_WORD_MS = 20_000;
/** For what takes its time: what the backend has to work on, and what is sent while nobody waits. */
export const PATIENT_MS = 60_000;

/** No answer arrived at all: no connection, host unreachable, line dead, or cancelled by the caller. */
export class NoAnswerError extends Error {
  constructor() {
    super('网络请求失败，请检查后端服务是否已启动');
    this.name = 'NoAnswerError';
  }
}

interface ApiOptions {
  method?: string;
  headers?: Record<string, string>;
  body?: string;
  signal?: AbortSignal;
  /** How long to wait for the answer to begin; twenty seconds when absent. */
  timeLimitMs?: number;
  /** A good answer is a file, and not read here. */
  isFile?: boolean;
}

/**
 * Text may be read as often as wanted; a line that breaks while the body is read counts as no answer. A body may take
 * long, as long as something arrives.
 */
export interface ApiAnswer {
  status: number;
  ok: boolean;
  headers: Headers;
  text(): Promise<string>;
  /** The same value each time. */
  json<Body = unknown>(): Promise<Body>;
  /** A file, once and in place of text. */
  bytes(): Promise<Uint8Array>;
}

export type SessionInvalidReason = 'expired' | 'kicked' | 'maintenance' | 'disabled';

const listeners = new Set<(reason: SessionInvalidReason) => void>();

export function onSessionInvalid(listener: (reason: SessionInvalidReason) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** The one door to the backend: device headers, bearer, one renewal, and the end of a refused session. */
export async function apiFetch(path: string, options: ApiOptions = {}): Promise<ApiAnswer> {
  const hasEnded = sessionMark();
  const token = await getNetToken();
  const answer = await doFetch(path, options, token);
  const reason = await sessionFailureFrom(answer);
  if (!reason) return answer;
  if (reason === 'expired' && token && !hasEnded()) {
    const renewed = await renewedToken(token);
    if (renewed && !hasEnded()) {
      const second = await doFetch(path, options, renewed);
      const secondReason = await sessionFailureFrom(second);
      if (secondReason && !hasEnded()) await applySessionInvalid(secondReason);
      return second;
    }
  }
  if (!token) await clearSessionRemains();
  else if (!hasEnded()) await applySessionInvalid(reason);
  return answer;
}

async function doFetch(path: string, options: ApiOptions, token: string): Promise<ApiAnswer> {
  return askBackend(path, {
    method: options.method,
    body: options.body,
    signal: options.signal,
    timeLimitMs: options.timeLimitMs,
    isFile: options.isFile,
    headers: {
      'Content-Type': 'application/json',
      ...(await deviceHeaders()),
      ...options.headers,
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
    },
  });
}

type RequestOptions = RequestInit & { timeLimitMs?: number };

/** What a gateway says when the backend behind it gave no answer. */
export const NOT_REACHED = [502, 503, 504];

/**
 * Asks the backend without device headers, bearer or renewal. A phone may take an answer that has broken off for a
 * complete one: where the body matters, one that is not whole JSON is no answer. Other statuses say enough.
 */
export async function askBackend(
  path: string,
  { isFile = false, timeLimitMs = FIRST_WORD_MS, ...init }: RequestOptions & Pick<ApiOptions, 'isFile'> = {},
): Promise<ApiAnswer> {
  let answer: ApiAnswer;
  try {
    answer = await request(BASE + path, { ...init, timeLimitMs });
    if ((answer.ok && !isFile) || answer.status === 401 || answer.status === 403) await answer.json();
  } catch {
    if (!init.signal?.aborted) noteAnswer(false);
    throw new NoAnswerError();
  }
  noteAnswer(!NOT_REACHED.includes(answer.status));
  return answer;
}

/** A request to any address, with the same end for a line that stays silent. */
export async function request(
  address: string,
  { timeLimitMs = PATIENT_MS, ...init }: RequestOptions,
): Promise<ApiAnswer> {
  const line = new AbortController();
  const cancel = () => line.abort();
  if (init.signal?.aborted) cancel();
  init.signal?.addEventListener('abort', cancel);
  const whileWaiting = async <Result>(work: () => Promise<Result>, limitMs = PATIENT_MS): Promise<Result> => {
    const timer = setTimeout(cancel, limitMs);
    try {
      return await work();
    } catch {
      throw new NoAnswerError();
    } finally {
      clearTimeout(timer);
    }
  };
  const headers = { ...unstored, ...(init.headers as Record<string, string> | undefined) };
  const response = await whileWaiting(
    () => fetch(address, { ...init, headers, signal: line.signal }),
    timeLimitMs,
  );
  const bytes = async () => {
    const pieces: Uint8Array[] = [];
    const reader = response.body?.getReader();
    const next = async () => (await reader?.read())?.value;
    for (let piece = await whileWaiting(next); piece; piece = await whileWaiting(next)) pieces.push(piece);
    return joinBytes(pieces);
  };
  let body: Promise<string> | null = null;
  let parsed: Promise<unknown> | null = null;
  const text = () => (body ??= bytes().then(textOf));
  return {
    status: response.status,
    ok: response.ok,
    headers: response.headers,
    text,
    json: <Body>() => (parsed ??= text().then(JSON.parse)) as Promise<Body>,
    bytes,
  };
}

const rememberedHeaders: Record<string, string> = {};

export async function deviceHeaders(): Promise<Record<string, string>> {
  const sources: Record<string, () => string | Promise<string>> = {
    'x-device-token': getDeviceId,
    'x-device-model': () => getDeviceModel() || `android ${deviceInfo().osApiLevel}`.trim(),
    'x-device-os': getDeviceOs,
    'x-device-type': getDeviceType,
  };
  for (const [name, source] of Object.entries(sources)) {
    if (rememberedHeaders[name]) continue;
    try {
      const value = await source();
      if (value) rememberedHeaders[name] = headerText(value);
    } catch {
      // left out of this request
    }
  }
  return { ...rememberedHeaders };
}

/** Header values carry only printable ASCII; a maker's name in other letters would fail the whole request. */
const headerText = (value: string): string =>
  value.replace(/[^\x20-\x7e]+/g, (part) => encodeURIComponent(part));

async function sessionFailureFrom(answer: ApiAnswer): Promise<SessionInvalidReason | null> {
  if (answer.status !== 401 && answer.status !== 403) return null;
  const { code } = await readEnvelope(answer);
  if (answer.status === 401) return code === 'SESSION_REVOKED' ? 'kicked' : 'expired';
  if (code === 'MAINTENANCE') return 'maintenance';
  if (code === 'ACCOUNT_DISABLED') return 'disabled';
  return null;
}

/** A token that another request renewed meanwhile serves this one too. */
async function renewedToken(refused: string): Promise<string> {
  const present = await getNetToken();
  return present && present !== refused ? present : refreshAccessToken();
}

/** The empty text when the renewal was refused. Without an answer it fails like any request, and the session stays. */
const refreshAccessToken = sharedRun(async (): Promise<string> => {
  const hasEnded = sessionMark();
  try {
    const refreshToken = await getNetRefreshToken();
    if (!refreshToken) return '';
    const answer = await askBackend('/api/v1/auth/refresh', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', ...(await deviceHeaders()) },
      body: JSON.stringify({ refresh_token: refreshToken }),
    });
    if (NOT_REACHED.includes(answer.status)) throw new NoAnswerError();
    if (!answer.ok) return '';
    const { data } = await readEnvelope<{
      token?: string;
      refresh_token?: string;
      session_expires_at?: unknown;
    }>(answer);
    if (!data?.token) return '';
    const stored = await saveNetSession(
      data.token,
      data.refresh_token || refreshToken,
      await getNetUser(),
      hasEnded,
    );
    if (!stored) return '';
    if ('session_expires_at' in data) await saveNetSessionExpiry(data.session_expires_at, hasEnded);
    return data.token;
  } catch (error) {
    if (error instanceof NoAnswerError) throw error;
    return '';
  }
});
/** The next session does not wait for the renewal of an ended one. */
registerMemoryCache(refreshAccessToken.forget);

async function applySessionInvalid(reason: SessionInvalidReason): Promise<void> {
  await clearNetSession();
  emitSessionInvalid(reason);
}

function emitSessionInvalid(reason: SessionInvalidReason): void {
  for (const listener of listeners) {
    try {
      listener(reason);
    } catch {
      // the others still hear it
    }
  }
}
