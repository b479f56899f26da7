import { API_BASE } from '@/config';
import { sharedRun } from '@/core/lib/async';
import { joinBytes } from '@/core/lib/bytes';
import { getDeviceId, getDeviceModel, getDeviceOs, getDeviceType } from '@/core/session/deviceIdentity';
import {
  clearNetSession,
  clearSessionRemains,
  createSessionEndCheck,
  getNetRefreshToken,
  getNetToken,
  getNetUser,
  saveNetSession,
  saveNetSessionExpiry,
} from '@/core/session/netToken';
import { registerMemoryCache } from '@/core/storage/memoryCaches';
import { deviceInfo } from '@/platform/deviceInfo';
import { noStoreHeaders } from '@/platform/httpCache';
import { textOf } from '@/platform/utf8';

import { readEnvelope } from './envelope';
import { noteAnswer } from './reachability';

export const BASE = API_BASE;
export const getApiBase = (): string => BASE;

/** How long a screen waits for the backend before it shows cached or default data. */
export const SCREEN_TIMEOUT_MS = 1_000;
/** Default time limit for an answer to begin, so that nobody waits long on a dead connection. */
const DEFAULT_TIMEOUT_MS = 20_000;
/** Time limit for requests that need more time on the backend, and for those sent in the background. */
export const LONG_TIMEOUT_MS = 60_000;

/** No complete answer arrived: no connection, host unreachable, timeout, or cancelled by the caller. */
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
  /** A successful response is a file, whose body isn't checked for valid JSON. */
  isFile?: boolean;
}

/**
 * A response whose text can be read repeatedly. A connection lost while reading the body throws a
 * `NoAnswerError`. The body may take long, as long as data keeps arriving.
 */
export interface ApiAnswer {
  status: number;
  ok: boolean;
  headers: Headers;
  text(): Promise<string>;
  /** Returns the same object each time. */
  json<Body = unknown>(): Promise<Body>;
  /** Returns the content of a file. Can be called only once, and not together with `text` or `json`. */
  bytes(): Promise<Uint8Array>;
}

export type SessionInvalidReason = 'expired' | 'kicked' | 'maintenance' | 'disabled';

const listeners = new Set<(reason: SessionInvalidReason) => void>();

export function onSessionInvalid(listener: (reason: SessionInvalidReason) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/**
 * Sends a request to the backend, with device headers and access token. Renews an expired token once, and ends
 * the session if the backend refuses it.
 */
export async function apiFetch(path: string, options: ApiOptions = {}): Promise<ApiAnswer> {
  const hasEnded = createSessionEndCheck();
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

/** Statuses with which a gateway reports that the backend behind it didn't answer. */
export const NOT_REACHED = [502, 503, 504];

/**
 * Sends a request without device headers, access token or renewal. A phone may report a truncated response as
 * complete, so where the body matters, invalid JSON counts as no answer.
 */
export async function askBackend(
  path: string,
  {
    isFile = false,
    timeLimitMs = DEFAULT_TIMEOUT_MS,
    ...init
  }: RequestOptions & Pick<ApiOptions, 'isFile'> = {},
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

/** Sends a request to any address. Throws a `NoAnswerError` when the connection stays silent. */
export async function request(
  address: string,
  { timeLimitMs = LONG_TIMEOUT_MS, ...init }: RequestOptions,
): Promise<ApiAnswer> {
  const line = new AbortController();
  const cancel = () => line.abort();
  if (init.signal?.aborted) cancel();
  init.signal?.addEventListener('abort', cancel);
  const whileWaiting = async <Result>(
    work: () => Promise<Result>,
    limitMs = LONG_TIMEOUT_MS,
  ): Promise<Result> => {
    const timer = setTimeout(cancel, limitMs);
    try {
      return await work();
    } catch {
      throw new NoAnswerError();
    } finally {
      clearTimeout(timer);
    }
  };
  const headers = { ...noStoreHeaders, ...(init.headers as Record<string, string> | undefined) };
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
      // This request goes without the header.
    }
  }
  return { ...rememberedHeaders };
}

/**
 * Encodes characters that a header can't carry. A phone maker's name in Chinese would fail the whole request.
 */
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

/** Returns a new access token, or the one that another request has renewed in the meantime. */
async function renewedToken(refused: string): Promise<string> {
  const present = await getNetToken();
  return present && present !== refused ? present : refreshAccessToken();
}

/** Returns an empty string if the backend refuses. Without an answer it throws, and the session stays. */
const refreshAccessToken = sharedRun(async (): Promise<string> => {
  const hasEnded = createSessionEndCheck();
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
/** The next session must not wait for the renewal of an ended one. */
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
      // the other listeners are still called
    }
  }
}
