import { registerMemoryCache } from '@/core/storage/memoryCaches';

import { answerOrCached, forgetAnswers, type Reading } from './lateAnswers';

/** The backend's last answers by name, for lists that are loaded as a whole. Kept in memory until sign-out. */
let answers = new Map<string, unknown>();
/** Names of answers that lack a later change. */
const outdated = new Set<string>();
let writes = 0;
registerMemoryCache(() => {
  answers = new Map();
  outdated.clear();
});

interface Options<Value> {
  /** Fallback if there has been no answer yet; null for none. */
  otherwise?: () => Value | null | Promise<Value | null>;
  waits?: boolean;
}

/**
 * Returns the backend's answer, or its last one if there is none within a second. If a change has outdated the
 * last one, waits for the new one.
 */
export function answerOrLast<Value>(
  name: string,
  ask: () => Promise<Value>,
  { otherwise = () => null, waits = outdated.has(name) }: Options<Value> = {},
): Promise<Reading<Value>> {
  const remember = async () => {
    const [mine, askedAt] = [answers, writes];
    const answer = await ask();
    // After a write, this answer may be outdated. One from an earlier session ends up in the old map.
    if (askedAt === writes) {
      mine.set(name, answer);
      outdated.delete(name);
    }
    return answer;
  };
  const cached = () => (answers.has(name) ? (answers.get(name) as Value) : otherwise());
  return answerOrCached(name, remember, cached, { waits });
}

export const lastAnswer = <Value>(name: string): Value | undefined => answers.get(name) as Value | undefined;

/**
 * Updates the last answers of this kind after the backend has accepted a change. Without `change`, they are
 * marked as outdated.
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
