import { withGroups } from '@/records/base/changes';
import { RefusedError } from '@/records/base/requests';

import type { Occasion } from './parts';
import { presentId } from './recordIds';
import type { Body, Part, Save } from './saves';
import type { SaveStore } from './store';

const textOf = (value: unknown): string => String(value ?? '').trim();

/** Somebody has entered something else since: what is left of a change is for its user to decide. */
export class OvertakenError extends RefusedError {
  constructor(
    readonly data: Body,
    present: Body,
  ) {
    const values = new Set(Object.keys(data).map((name) => textOf(present[name]) || '空'));
    super(`后来已改为：${[...values].join('、')}`, 409, { code: 409 });
  }
}

/** A change that goes out sooner asks for nothing. */
const WAITED_MS = 60_000;

interface Way<Answer> {
  /** The record as it is by now, in the app's spelling. */
  read: () => Promise<object | null>;
  send: (changes: Body) => Promise<Answer>;
  /** Names of fields that make sense only together. */
  groups: readonly (readonly string[])[];
}

/**
 * Sends a change of fields. After a wait, a field that holds neither what the phone knew nor what the change brings has
 * been changed by somebody else, and stays as it is.
 */
export async function sendChange<Answer>(
  store: Pick<SaveStore, 'changeParts'>,
  { id, part, time, check }: Occasion,
  { read, send, groups }: Way<Answer>,
): Promise<Answer | undefined> {
  const { data, before = {} } = part;
  const hasWaited = part.before !== undefined && Date.now() - Date.parse(time) > WAITED_MS;
  const present = ((hasWaited && (await read())) || null) as Body | null;
  const isOthers = (name: string) =>
    present !== null && ![before[name], data[name]].some((value) => textOf(value) === textOf(present[name]));
  const others = withGroups(Object.keys(before).filter(isOthers), groups);
  const only = (areOthers: boolean): Body =>
    Object.fromEntries(Object.entries(data).filter(([name]) => others.has(name) === areOthers));
  const [left, held] = [only(false), only(true)];
  if (Object.keys(held).length === 0) return sendOwn();
  if (Object.keys(left).length > 0) await sendOwn();
  throw new OvertakenError(held, present!);

  async function sendOwn(): Promise<Answer> {
    await check();
    const answer = await send(left);
    // To the changes behind it, what this phone has entered is nobody else's.
    const follow = (one: Part, save: Save): Part => {
      const names = Object.keys(one.before ?? {}).filter((name) => name in left);
      if (one.key === part.key || names.length === 0 || presentId(save.id) !== id) return one;
      return {
        ...one,
        before: { ...one.before, ...Object.fromEntries(names.map((name) => [name, left[name]])) },
      };
    };
    await store.changeParts(follow).catch(() => undefined);
    return answer;
  }
}
