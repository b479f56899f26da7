import { SCREEN_WAITS_MS } from '@/core/backend/apiClient';
import { withTimeout } from '@/core/lib/async';
import { registerMemoryCache } from '@/core/storage/memoryCaches';

/**
 * What screens ask the backend. It has a second; then they show what the phone holds, and the answer when it comes:
 * whoever listens with `onLateAnswer` reads again and gets it at once. Writers, exports and counts ask the backend
 * themselves and wait.
 */

/** So long a late answer serves those who read again because of it. */
const LATE_ANSWER_MS = 15_000;

interface Question {
  askedAt: number;
  answer: Promise<unknown>;
  /** Somebody was shown something else meanwhile. */
  isMissed: boolean;
  /** Whoever asks the same until then waits for the same answer. */
  until: number;
}

/** Under way, or answered late. */
const questions = new Map<string, Question>();
registerMemoryCache(() => questions.clear());

const listeners = new Set<() => void>();

/** Hears when the backend has answered what was shown without it; answers what ends that. */
export function onLateAnswer(listener: () => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

/** Also when what was shown is old for another reason. */
export const askToReadAgain = (): void => [...listeners].forEach((listener) => listener());

function questionFor(name: string, ask: () => Promise<unknown>): Question {
  const present = questions.get(name);
  if (present && Date.now() < present.until) return present;
  const question: Question = { askedAt: Date.now(), answer: ask(), isMissed: false, until: Infinity };
  questions.set(name, question);
  const end = (servesFor: number) => {
    question.until = Date.now() + servesFor;
    if (servesFor === 0 && questions.get(name) === question) questions.delete(name);
  };
  question.answer.then(
    () => {
      end(question.isMissed ? LATE_ANSWER_MS : 0);
      if (question.isMissed) askToReadAgain();
    },
    () => end(0),
  );
  return question;
}

export interface Reading<Value> {
  value: Value;
  /** False for what the phone holds: the backend has not answered yet, or not at all. */
  isAnswered: boolean;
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
  const question = questionFor(name, ask);
  const answer = question.answer as Promise<Value>;
  try {
    const patience = question.askedAt + SCREEN_WAITS_MS - Date.now();
    const value = await (waits ? answer : withTimeout(answer, patience, 'no answer yet'));
    return { value, isAnswered: true };
  } catch {
    question.isMissed = true;
    const value = await held();
    return value === null ? { value: await answer, isAnswered: true } : { value, isAnswered: false };
  }
}

/** After a write, and when the user wants to try again: whoever asks now gets a new answer. */
export function forgetAnswers(kind = ''): void {
  for (const name of questions.keys()) if (name.startsWith(kind)) questions.delete(name);
}
