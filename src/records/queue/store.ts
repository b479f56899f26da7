import { getNetUser } from '@/core/session/netToken';
import { jsonList } from '@/core/storage/jsonEntry';
import { markListsChanged } from '@/records/base/networkListCache';

import { inRecordTurn, isPendingId, presentId, rememberId } from './recordIds';
import type { PendingStep } from './steps';

export type Body = Record<string, unknown>;

/** A create or update that waits for the network. */
export interface PendingOp<View = Body> {
  op: 'create' | 'update';
  /** Of a create: the record's id until the backend gives it one. */
  id: string;
  /** The request body. Empty when only steps are left. */
  payload: Body;
  /** Of a create: the payload of the last attempt, which may have arrived although the phone never heard of it. */
  unanswered?: Body;
  /** Of a create: the record as lists show it. */
  view?: View;
  createdAt: string;
  /** Failed attempts to send it. */
  tries: number;
  /** Whose change it is; without one it belongs to whoever is signed in. */
  account?: string;
  steps?: PendingStep[];
}

export interface StoreOptions {
  /** The key-value entry. */
  key: string;
  /** Names the queue on the console. */
  tag: string;
  /** Called before anything is sealed or opened. */
  prepare?: () => Promise<unknown>;
  /** How personal data is written and read. */
  seal?: <Item>(record: Item) => Item;
  open?: <Item>(record: Item) => Item;
}

type Test = (op: PendingOp<unknown>) => boolean;
type Account = string | undefined;

export const named =
  (op: PendingOp['op'], id: string): Test =>
  (other) =>
    other.op === op && other.id === id;

/** Nothing is left of such a change. */
const isEmpty = ({ op, payload, steps = [] }: PendingOp<unknown>) =>
  op === 'update' && Object.keys(payload).length === 0 && steps.length === 0;

type StepName = Pick<PendingStep, 'kind' | 'key'>;
const isSameStep = (one: StepName, other: StepName) => one.kind === other.kind && one.key === other.key;
const holds =
  (step: StepName): Test =>
  ({ steps = [] }) =>
    steps.some((present) => isSameStep(present, step));

/** Whose changes are shown and sent. */
export async function signedInAccount(): Promise<Account> {
  const user = await getNetUser();
  return user ? String(user.id ?? user.phone) : undefined;
}

/** The waiting changes of one kind of record, as they are stored. */
export function pendingStore<View extends object>({ key, tag, ...options }: StoreOptions) {
  const { prepare = async () => undefined } = options;
  const { seal = <Item>(record: Item) => record, open = <Item>(record: Item) => record } = options;
  type Op = PendingOp<View>;
  const entry = jsonList<Op>(key, { unreadableIsEmpty: true, keepsParsed: true });

  /** Creates that the backend has accepted while the queue could not be written: they are not sent again. */
  const accepted = new Map<string, { id: string; sent: Body }>();

  const turned = (op: Op, turn: <Item>(record: Item) => Item): Op => ({
    ...op,
    payload: turn(op.payload ?? {}),
    ...(op.unanswered && { unanswered: turn(op.unanswered) }),
    ...(op.view && { view: turn(op.view) }),
    ...(op.steps && { steps: op.steps.map((step) => ({ ...step, data: turn(step.data) })) }),
  });

  const isOf = (account: Account) => (op: Op) => !op.account || op.account === account;

  const listBy =
    (read: () => Promise<Op[]>) =>
    async (passes: Test = () => true, account?: Account): Promise<Op[]> => {
      await prepare();
      const isMine = isOf(account ?? (await signedInAccount()));
      const ops = (await read()).filter((op) => isMine(op) && passes(op));
      return ops.map((op) => turned(op, open));
    };

  /** An account's changes that pass the test, in the order of the queue. Never fails. */
  const list = listBy(entry.read);

  /** For whoever acts on what waits: a queue that cannot be read must not be taken for an empty one. */
  const listStrict = listBy(entry.readStrict);

  /** What takes the place of a change, given the one that waits, if there is one; null leaves the queue as it is. */
  type Replacement = (present: Op | undefined) => Op[] | null;
  interface Place {
    last?: boolean;
    account?: Account;
  }

  /** The queue after the first of the account's changes that passes the test was replaced. */
  function replaced(ops: Op[], passes: Test, work: Replacement, { last, account }: Place): Op[] {
    const isMine = isOf(account);
    const at = ops.findIndex((op) => isMine(op) && passes(op));
    const next = work(at < 0 ? undefined : turned(ops[at]!, open));
    if (!next) return ops;
    const sealed = next
      .filter((op) => !isEmpty(op))
      .map((op) => turned(account ? { ...op, account } : op, seal));
    const [before, after] = at < 0 ? [ops, []] : [ops.slice(0, at), ops.slice(at + 1)];
    return last ? [...before, ...after, ...sealed] : [...before, ...sealed, ...after];
  }

  /** Fails when the queue cannot be read or written. */
  async function change(given: Account, work: (ops: Op[], account: Account) => Op[]): Promise<void> {
    await prepare();
    const account = given ?? (await signedInAccount());
    try {
      await entry.change((ops) => {
        const next = work(ops, account);
        if (next !== ops) markListsChanged();
        return next;
      });
    } catch (error) {
      console.error(`[${tag}] 写入队列失败:`, error);
      throw error;
    }
  }

  const replace = (passes: Test, work: Replacement, { last, account: given }: Place = {}): Promise<void> =>
    change(given, (ops, account) => replaced(ops, passes, work, { last, account }));

  /** Later changes of a record join those that wait; its attempts start afresh. */
  const joined = (present: Op, { payload, view }: { payload: Body; view?: Partial<View> }): Op => ({
    ...present,
    payload: { ...present.payload, ...payload },
    ...(present.view && { view: { ...present.view, ...view } }),
    tries: 0,
  });

  /** Many at once are one write. */
  const push = (...added: Omit<Op, 'tries'>[]): Promise<void> =>
    change(undefined, (queue, account) =>
      added.reduce((ops, op) => {
        const next = (present: Op | undefined): Op =>
          present ? { ...joined(present, op), createdAt: op.createdAt } : { ...op, tries: 0 };
        return replaced(ops, named(op.op, op.id), (present) => [next(present)], { last: true, account });
      }, queue),
    );

  /** Lays changes over a create and answers its new view; null when no such create waits. */
  async function changeCreate(id: string, payload: Body, view: Partial<View>): Promise<View | null> {
    let changed: View | null = null;
    const work = (present: Op | undefined) => {
      if (!present) return null;
      const next = joined(present, { payload, view });
      changed = next.view ?? null;
      return [next];
    };
    await replace(named('create', id), work, { last: true });
    return changed;
  }

  const remove = (op: Op['op'], id: string): Promise<void> =>
    replace(named(op, id), (present) => (present ? [] : null));

  /**
   * Takes a record that is still to be made out of the queue and tells whether it was there; answers the backend's id of
   * any other. A create that is under way is waited for.
   */
  async function dropCreate(id: string): Promise<boolean | { id: string }> {
    const first = presentId(id);
    if (!isPendingId(first)) return { id: first };
    return inRecordTurn(first, async () => {
      const present = presentId(first);
      if (!isPendingId(present)) return { id: present };
      const isThere = (await listStrict(named('create', present))).length > 0;
      if (isThere) await remove('create', present);
      const made = accepted.get(present);
      if (!made) return isThere;
      rememberId(present, made.id);
      accepted.delete(present);
      return { id: made.id };
    });
  }

  /** Changes that wait for deleted records would be refused for ever. */
  async function dropUpdates(ids: readonly string[]): Promise<void> {
    const waiting = await list(({ op, id }) => op === 'update' && ids.includes(id));
    for (const { id } of waiting) await remove('update', id).catch(() => undefined);
  }

  /** When newer values of these fields have reached the backend, older ones must not follow them. */
  const overtake = (id: string, fields: readonly string[]): Promise<void> =>
    replace(named('update', id), (present) => {
      if (!present) return null;
      const rest = Object.entries(present.payload).filter(([field]) => !fields.includes(field));
      return [{ ...present, payload: Object.fromEntries(rest) }];
    });

  /**
   * Lets a step wait for a create, in place of one with its kind and key. False when no such create waits: then the
   * caller does it at once, with the record's `presentId`.
   */
  async function addStep(id: string, step: PendingStep): Promise<boolean> {
    let waits = false;
    await replace(named('create', id), (present) => {
      if (!present) return null;
      waits = true;
      const others = (present.steps ?? []).filter((old) => !isSameStep(old, step));
      return [{ ...present, steps: [...others, step] }];
    });
    return waits;
  }

  /** The id of the record that a step waits for, null when it does not wait. */
  const ownerOf = async (step: StepName): Promise<string | null> =>
    (await listStrict(holds(step)))[0]?.id ?? null;

  /** Changes the data of a waiting step, or drops it for null; false when it does not wait. */
  async function changeStep(
    step: StepName,
    work: (data: PendingStep['data']) => PendingStep['data'] | null,
    account?: Account,
  ): Promise<boolean> {
    let waits = false;
    const change = (op: Op | undefined) => {
      if (!op) return null;
      waits = true;
      const steps = (op.steps ?? []).flatMap((present) => {
        if (!isSameStep(present, step)) return [present];
        const data = work(present.data);
        return data ? [{ ...present, data }] : [];
      });
      return [{ ...op, steps }];
    };
    await replace(holds(step), change, { account });
    return waits;
  }

  const count = async (): Promise<number> => (await list()).length;

  const createViews = async (): Promise<View[]> =>
    (await list(({ op }) => op === 'create')).flatMap(({ view }) =>
      view ? [{ ...view, _pendingSync: true }] : [],
    );

  return {
    accepted,
    list,
    listStrict,
    replace,
    count,
    createViews,
    push,
    changeCreate,
    remove,
    dropCreate,
    dropUpdates,
    overtake,
    addStep,
    ownerOf,
    changeStep,
  };
}

export type PendingStore<View extends object> = ReturnType<typeof pendingStore<View>>;
