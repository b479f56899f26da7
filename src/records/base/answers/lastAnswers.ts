import { registerMemoryCache } from '@/core/storage/memoryCaches';

import { answerOrHeld, forgetAnswers, type Reading } from './lateAnswers';

/** The last answer to each question, for lists that are read whole. In memory only, and gone with the session. */
let answers = new Map<string, unknown>();
/** Those from before a change. */
const outdated = new Set<string>();
let writes = 0;
registerMemoryCache(() => {
  answers = new Map();
  outdated.clear();
});

interface Options<Value> {
  /** What to show when there was no answer yet; null for nothing. */
  otherwise?: () => Value | null | Promise<Value | null>;
  waits?: boolean;
}

/** As `answerOrHeld`, where the last answer is held. For one from before a change, the new one is waited for. */
export function answerOrLast<Value>(
  name: string,
  ask: () => Promise<Value>,
  { otherwise = () => null, waits = outdated.has(name) }: Options<Value> = {},
): Promise<Reading<Value>> {
  const remember = async () => {
    const [mine, askedAt] = [answers, writes];
    const answer = await ask();
    // It may be older than a write, or of another session.
    if (askedAt === writes) {
      mine.set(name, answer);
      outdated.delete(name);
    }
    return answer;
  };
  const held = () => (answers.has(name) ? (answers.get(name) as Value) : otherwise());
  return answerOrHeld(name, remember, held, { waits });
}

/** Without asking; undefined when there was no answer yet. */
export const lastAnswer = <Value>(name: string): Value | undefined => answers.get(name) as Value | undefined;

/**
 * The backend has taken a change: its last answers to the questions of this kind are to hold it, too. Where nobody can
 * tell how, they are outdated.
 */
export function changeAnswers<Value>(kind: string, change?: (last: Value) => Value): void {
  writes++;
  forgetAnswers(kind);
  for (const [name, last] of answers) {
    if (!name.startsWith(kind)) continue;
    if (change) answers.set(name, change(last as Value));
    else outdated.add(name);
  }
}
