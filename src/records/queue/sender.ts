import { sharedRun } from '@/core/lib/async';
import { getAppMode } from '@/core/session/connectionMode';
import { refuseSealedText } from '@/records/base/sealedText';

import { inRecordTurn, rememberId } from './recordIds';
import { type PendingStep, runStep } from './steps';
import { type Body, named, type PendingOp, type PendingStore, signedInAccount } from './store';

export interface SendOptions {
  /** Makes the record and answers its id. */
  create: (payload: Body) => Promise<string | undefined>;
  /** Where the backend would make a record twice: the id of the one that a payload has made, queued at that time. */
  findArrived?: (payload: Body, time: string) => Promise<string | undefined>;
  update: (id: string, payload: Body) => Promise<unknown>;
  /** What of a create's payload can only be done once the record exists, and the fields that it then writes. */
  stepsAfter?: (id: string, payload: Body) => { steps: PendingStep[]; fields: string[] };
  /** Changes that stay on the phone for good. */
  staysHere?: (payload: Body) => boolean;
}

export interface FlushResult {
  total: number;
  done: number;
  failed: number;
}

/** Fields of the present payload that the sent one did not hold, or held otherwise. */
function changedSince(sent: Body, present: Body): Body {
  const differs = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(sent[field]);
  return Object.fromEntries(Object.entries(present).filter(differs));
}

/** Sends what waits in a store: `flush`, one run at a time. */
export function pendingSender<View extends object>(
  { accepted, list, replace, changeStep }: PendingStore<View>,
  tag: string,
  { create, findArrived, update, staysHere = () => false, ...options }: SendOptions,
): () => Promise<FlushResult> {
  const { stepsAfter = () => ({ steps: [], fields: [] }) } = options;
  type Account = string | undefined;

  /** Answers the record's id, and the payload that it was made of. */
  async function make({ id, payload, unanswered, createdAt }: PendingOp<View>, account: Account) {
    refuseSealedText(payload);
    if (findArrived) {
      const arrived = unanswered && (await findArrived(unanswered, createdAt));
      if (arrived) return { id: arrived, sent: unanswered };
      // Before the attempt, which the app may not outlive. A queue that cannot be written holds no record back.
      const noted = (present?: PendingOp<View>) => (present ? [{ ...present, unanswered: payload }] : null);
      if (JSON.stringify(unanswered) !== JSON.stringify(payload))
        await replace(named('create', id), noted, { account }).catch(() => undefined);
    }
    // An answer that names no record: it is made all the same, and must not be made again.
    return { id: (await create(payload)) ?? id, sent: payload };
  }

  /** Makes the record and turns its entry into what is left to do for it. Answers its id, null when none waits. */
  async function sendCreate(id: string, account: Account): Promise<string | null> {
    const isIt = named('create', id);
    let done = accepted.get(id);
    if (!done) {
      const [op] = await list(isIt, account);
      if (!op) return null;
      done = await make(op, account);
      accepted.set(id, done);
    }
    const { id: newId, sent } = done;
    const whatIsLeft = (present: PendingOp<View>): PendingOp<View> => {
      const after = stepsAfter(id, present.payload);
      const payload = changedSince(sent, present.payload);
      for (const field of after.fields) delete payload[field];
      const steps = [...(present.steps ?? []), ...after.steps];
      return {
        ...present,
        op: 'update',
        id: newId,
        payload,
        view: undefined,
        unanswered: undefined,
        steps,
        tries: 0,
      };
    };
    await replace(isIt, (present) => (present ? [whatIsLeft(present)] : null), { account });
    accepted.delete(id);
    rememberId(id, newId);
    return newId;
  }

  /** Sends what waits for a record of the backend. What fails stays, and the first failure is thrown at the end. */
  async function sendRest(id: string, isNew: boolean, account: Account): Promise<void> {
    const isIt = named('update', id);
    const [op] = await list(isIt, account);
    if (!op) return;
    const failures: unknown[] = [];
    const tryTo = (work: () => Promise<void>) => work().catch((error: unknown) => void failures.push(error));

    if (Object.keys(op.payload).length > 0) {
      await tryTo(async () => {
        refuseSealedText(op.payload);
        await update(id, op.payload);
        const rest = (present: PendingOp<View>) => ({
          ...present,
          payload: changedSince(op.payload, present.payload),
        });
        await replace(isIt, (present) => (present ? [rest(present)] : null), { account });
      });
    }
    for (const step of op.steps ?? []) {
      await tryTo(async () => {
        refuseSealedText(step.data);
        const rest = await runStep(id, step, !isNew);
        await changeStep(step, () => rest, account);
        if (rest) throw new Error(`${step.kind}: not all of it`);
      });
    }
    if (failures.length > 0) throw failures[0];
  }

  /** A failed attempt is counted with the change that stays. */
  async function succeeds(op: PendingOp['op'], id: string, account: Account, send: () => Promise<void>) {
    try {
      await inRecordTurn(id, send);
      return true;
    } catch (error) {
      console.warn(`[${tag}] ${op} ${id}:`, error);
      const tried = (present: PendingOp<View>) => ({ ...present, tries: present.tries + 1 });
      await replace(named(op, id), (present) => (present ? [tried(present)] : null), { account }).catch(
        () => undefined,
      );
      return false;
    }
  }

  /** Sends everything in the order of the queue, one after the other; what fails stays. Never fails itself. */
  return sharedRun(async () => {
    const result: FlushResult = { total: 0, done: 0, failed: 0 };
    try {
      if ((await getAppMode()) !== 'network') return result;
      const account = await signedInAccount();
      const waiting = await list(({ payload }) => !staysHere(payload), account);
      result.total = waiting.length;
      for (const { op, id } of waiting) {
        // Requests go out under the session of the moment: the rest waits for its own account.
        if ((await signedInAccount()) !== account) break;
        const made: { id: string | null } = { id: null };
        const isSent = await succeeds(op, id, account, async () => {
          if (op === 'create') made.id = await sendCreate(id, account);
          else await sendRest(id, false, account);
        });
        result[isSent ? 'done' : 'failed']++;
        const { id: newId } = made;
        if (newId === null) continue;
        if (await succeeds('update', newId, account, () => sendRest(newId, true, account))) continue;
        // The record is made; what is left for it is a change of its own from now on.
        result.total++;
        result.failed++;
      }
    } catch (error) {
      console.error(`[${tag}] flush 异常:`, error);
    }
    return result;
  });
}
