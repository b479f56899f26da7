import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, readEnvelope } from '@/core/backend/envelope';
import { reasonOf } from '@/core/lib/errors';
import { sent } from '@/records/base/requests';
import { showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

/** How the administration's screens ask the backend: `code` 200 is success, and every failure is a toast. */

const NO_NETWORK = '网络错误';

const sayFailed = (title: string) => showToast({ kind: 'error', title });

/** For input that is not sent. */
export const sayMissing = (title: string): void => showToast({ kind: 'info', title });

/** Fails when no envelope arrives; a refusal is one. */
export async function ask<Data>(path: string, method = 'GET', body?: object): Promise<ApiEnvelope<Data>> {
  const envelope = await readEnvelope<Data>(await apiFetch(path, sent(method, body)));
  if (Object.keys(envelope).length === 0) throw new Error(NO_NETWORK);
  return envelope;
}

/** Where an answer that cannot be read counts as an empty one. */
export const askLoosely = async <Data>(path: string): Promise<ApiEnvelope<Data>> =>
  readEnvelope(await apiFetch(path));

export const isGranted = ({ code }: ApiEnvelope): boolean => code === 200;

/** As `isGranted`; a refusal is shown with its reason, else with `failure`. */
export function checked(envelope: ApiEnvelope, failure = '加载失败'): boolean {
  if (!isGranted(envelope)) sayFailed(envelope.msg || failure);
  return isGranted(envelope);
}

/** Never fails: what the work throws is shown, and nothing is answered. */
export const reporting = <Result>(work: () => Promise<Result>): Promise<Result | undefined> =>
  work().catch((error: unknown) => void sayFailed(reasonOf(error, NO_NETWORK)));

export interface Change {
  method: 'POST' | 'PATCH' | 'DELETE';
  path: string;
  body?: object;
  done: string;
  /** A second line of `done`. */
  next?: string;
  failure: string;
}

/** Sends a change and says how it went. */
export async function send({ method, path, body, done, next, failure }: Change): Promise<boolean> {
  const isDone = await reporting(async () => checked(await ask(path, method, body), failure));
  if (isDone) showToast({ kind: 'success', title: done, text: next });
  return isDone === true;
}

interface Question {
  title: string;
  message: string;
  /** The word on the button. */
  action: string;
  danger?: boolean;
}

export function sendIfConfirmed(
  { title, message, action, danger = true }: Question,
  change: Change,
  afterwards: () => unknown,
): void {
  const onConfirm = () => void send(change).then((isDone) => isDone && afterwards());
  showConfirm(title, message, onConfirm, { confirmText: action, danger });
}
