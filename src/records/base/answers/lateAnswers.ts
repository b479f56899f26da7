import { SCREEN_WAITS_MS } from '@/core/backend/apiClient';
import { onNetworkBack } from '@/core/backend/reachability';
import { withTimeout } from '@/core/lib/async';
import { registerMemoryCache } from '@/core/storage/memoryCaches';

/**
 * What screens ask the backend. It has a second; then they show what the phone holds, and the answer when it comes:
 * whoever listens with `onLateAnswer` reads again. That reading takes all that was answered since its screen was opened,
 * so that of several long lists none is asked for twice. Writers, exports and counts ask the backend themselves and wait.
 */

/** A reading that takes longer does not hold earlier answers up for others. */
const LONGEST_READING_MS = 15_000;
/** More than one screen asks. */
const MOST_ENDED = 12;

interface Question {
  askedAt: number;
  answer: Promise<unknown>;
  state: 'asked' | 'answered' | 'failed';
  /** Somebody was shown something else meanwhile. */
  isMissed: boolean;
}

/** Those under way, and those that have ended since a screen was opened, in the order in which they were asked. */
const questions = new Map<string, Question>();
/** Whether an answer may still come: the line has not failed. */
export const isAsking = (): boolean => [...questions.values()].some(({ state }) => state === 'asked');

/** How many screens read again: so long also those that have ended serve. */
let readings = 0;
registerMemoryCache(() => questions.clear());

function dropEnded(most: number): void {
  const ended = [...questions].filter(([, { state }]) => state !== 'asked');
  for (const [name] of ended.slice(0, Math.max(0, ended.length - most))) questions.delete(name);
}

/** Ends when it has read. */
type Read = () => unknown;
const listeners = new Set<Read>();

function readAgain(read: Read): void {
  readings++;
  const end = () => void readings--;
  withTimeout(Promise.resolve(read()), LONGEST_READING_MS, 'still reading').then(end, end);
}

/** Also when what was shown is old for another reason. */
export const askToReadAgain = (): void => [...listeners].forEach(readAgain);

/**
 * For a screen that is opened, whose own first reading takes no earlier answer. It hears when it is to read again: the
 * backend has answered what was shown without it, or answers again after it had not, or the signal has come back. Answers
 * what ends that.
 */
export function onLateAnswer(listener: Read): () => void {
  dropEnded(0);
  listeners.add(listener);
  const endWatch = onNetworkBack((hadNoSignal) => {
    // Without signal a phone may have lain for hours: then everything is asked anew.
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
  /** False for what the phone holds: the backend has not answered yet, or not at all. */
  isAnswered: boolean;
  /** The answer, while it is still awaited. */
  rest?: Promise<unknown>;
}

/**
 * The answer to the question of this name, which begins with the kind of record, or what is held, null for nothing: then
 * only the answer can be waited for, and without one it fails. Who `waits` gets what is held only when there is no
 * answer, however long that takes to be known.
 */
export async function answerOrHeld<Value>(
  name: string,
  ask: () => Promise<Value>,
  held: () => Value | null | Promise<Value | null>,
  { waits = false } = {},
): Promise<Reading<Value>> {
  const question = questionFor(name, ask, waits);
  const answer = question.answer as Promise<Value>;
  try {
    const patience = question.askedAt + SCREEN_WAITS_MS - Date.now();
    const value = await (waits ? answer : withTimeout(answer, patience, 'no answer yet'));
    return { value, isAnswered: true };
  } catch {
    question.isMissed = true;
    const value = await held();
    if (value === null) return { value: await answer, isAnswered: true };
    return { value, isAnswered: false, ...(question.state === 'asked' && { rest: answer }) };
  }
}

/** A part of an answer has come, and is held: who was shown less reads again. */
export function tellOfPart(name: string): void {
  if (questions.get(name)?.isMissed) askToReadAgain();
}

/** After a write, and when the user wants to try again: whoever asks now gets a new answer. */
export function forgetAnswers(kind = ''): void {
  for (const name of questions.keys()) if (name.startsWith(kind)) questions.delete(name);
}
