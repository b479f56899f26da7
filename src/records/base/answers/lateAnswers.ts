import { SCREEN_TIMEOUT_MS } from '@/core/backend/apiClient';
import { onNetworkBack } from '@/core/backend/reachability';
import { withTimeout } from '@/core/lib/async';
import { registerMemoryCache } from '@/core/storage/memoryCaches';

/**
 * Loads data from the backend for screens. If there is no answer within a second, a screen shows cached data;
 * when the answer arrives, screens registered with `onLateAnswer` read again. They then reuse all answers
 * received since they were opened, so that no long list is requested twice. Writes, exports and counts don't
 * use this: they ask the backend directly and wait.
 */

/** For at most this long, a repeated read lets finished requests be reused. */
const LONGEST_READING_MS = 15_000;
/** Number of finished requests to keep; more than any screen needs. */
const MOST_ENDED = 12;

interface Question {
  askedAt: number;
  answer: Promise<unknown>;
  state: 'asked' | 'answered' | 'failed';
  /** A screen has shown cached data instead, and should read again. */
  isMissed: boolean;
}

/** Requests in flight, and those finished since a screen was opened, oldest first. */
const questions = new Map<string, Question>();
/** Tells whether any request is still in flight. */
export const isAsking = (): boolean => [...questions.values()].some(({ state }) => state === 'asked');

/** Number of screens that are reading again. Meanwhile, finished requests are reused. */
let readings = 0;
registerMemoryCache(() => questions.clear());

function dropEnded(most: number): void {
  const ended = [...questions].filter(([, { state }]) => state !== 'asked');
  for (const [name] of ended.slice(0, Math.max(0, ended.length - most))) questions.delete(name);
}

/** Reads a screen's data. An async function resolves when that is done. */
type Read = () => unknown;
const listeners = new Set<Read>();

function readAgain(read: Read): void {
  readings++;
  const end = () => void readings--;
  withTimeout(Promise.resolve(read()), LONGEST_READING_MS, 'still reading').then(end, end);
}

/** Makes all registered screens read again. */
export const askToReadAgain = (): void => [...listeners].forEach(readAgain);

/**
 * Registers a screen that is being opened. Its first read reuses no earlier answers. The listener is called to
 * read again when an answer arrives after cached data was shown, when the backend responds again after a
 * failure, and when the signal is back. Returns a function that removes the listener.
 */
export function onLateAnswer(listener: Read): () => void {
  dropEnded(0);
  listeners.add(listener);
  const endWatch = onNetworkBack((hadNoSignal) => {
    // The phone may have been without signal for hours, so everything is requested again.
    if (hadNoSignal) dropEnded(0);
    if (hadNoSignal || [...questions.values()].some(({ state }) => state === 'failed')) readAgain(listener);
  });
  return () => {
    listeners.delete(listener);
    endWatch();
  };
}

function questionFor(name: string, ask: () => Promise<unknown>, waits: boolean): Question {
  const present = questions.get(name);
  const serves = present?.state === 'asked' || (present?.state === 'answered' && readings > 0 && !waits);
  if (present && serves) return present;
  const question: Question = { askedAt: Date.now(), answer: ask(), state: 'asked', isMissed: false };
  questions.delete(name);
  questions.set(name, question);
  question.answer.then(
    () => {
      question.state = 'answered';
      if (question.isMissed) askToReadAgain();
    },
    () => void (question.state = 'failed'),
  );
  dropEnded(MOST_ENDED);
  return question;
}

export interface Reading<Value> {
  value: Value;
  /** False for cached data: the backend hasn't answered yet, or the request has failed. */
  isAnswered: boolean;
  /** The pending answer, while the request is in flight. */
  rest?: Promise<unknown>;
}

/**
 * Returns the backend's answer, or cached data if there is none within a second. If nothing is cached, waits
 * for the answer and fails if the request does. With `waits`, cached data is only used after the request has
 * failed. `name` begins with the kind of record.
 */
export async function answerOrCached<Value>(
  name: string,
  ask: () => Promise<Value>,
  cached: () => Value | null | Promise<Value | null>,
  { waits = false } = {},
): Promise<Reading<Value>> {
  const question = questionFor(name, ask, waits);
  const answer = question.answer as Promise<Value>;
  try {
    const remainingMs = question.askedAt + SCREEN_TIMEOUT_MS - Date.now();
    const value = await (waits ? answer : withTimeout(answer, remainingMs, 'no answer yet'));
    return { value, isAnswered: true };
  } catch {
    question.isMissed = true;
    const value = await cached();
    if (value === null) return { value: await answer, isAnswered: true };
    return { value, isAnswered: false, ...(question.state === 'asked' && { rest: answer }) };
  }
}

/** Makes screens read again that were shown cached data, after part of the answer has arrived. */
export function notifyPartialAnswer(name: string): void {
  if (questions.get(name)?.isMissed) askToReadAgain();
}

/**
 * Drops requests and answers of a kind, so that the next read sends a new request. Used after writes and
 * retries.
 */
export function forgetAnswers(kind = ''): void {
  for (const name of questions.keys()) if (name.startsWith(kind)) questions.delete(name);
}
