import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, type ReadableAnswer, readEnvelope } from '@/core/backend/envelope';
import { reasonOf } from '@/core/lib/errors';
import { changeAnswers } from '@/records/base/answers/lastAnswers';
import { RefusedError, sent } from '@/records/base/requests';
import { showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

/** How the administration's screens ask the backend: `code` 200 is success. */

const NO_NETWORK = '网络错误';

/** With these the names of all questions begin that the screens may show the last answer to. */
export const QUESTIONS = 'administration ';

export const sayFailed = (title: string) => showToast({ kind: 'error', title });

/** For input that is not sent. */
export const sayMissing = (title: string): void => showToast({ kind: 'info', title });

async function envelopeOf<Data>(answer: ReadableAnswer): Promise<ApiEnvelope<Data>> {
  const envelope = await readEnvelope<Data>(answer);
  if (Object.keys(envelope).length === 0) throw new Error(NO_NETWORK);
  return envelope;
}

/** Fails when no envelope arrives; a refusal is one. */
export const ask = async <Data>(path: string, method = 'GET', body?: object): Promise<ApiEnvelope<Data>> =>
  envelopeOf(await apiFetch(path, sent(method, body)));

/** The same where the HTTP status tells of success, whatever `code` the envelope has, if there is one. */
export async function askByStatus<Data>(path: string): Promise<ApiEnvelope<Data>> {
  const answer = await apiFetch(path);
  return answer.ok
    ? { ...(await readEnvelope<Data>(answer)), code: 200 }
    : { ...(await envelopeOf<Data>(answer)), code: answer.status };
}

export const isGranted = ({ code }: ApiEnvelope): boolean => code === 200;

/** What a granted answer holds. A refusal fails with its reason, else with `failure`. */
export function granted<Data>(envelope: ApiEnvelope<Data>, failure = '加载失败'): Data | undefined {
  if (!isGranted(envelope)) throw new RefusedError(envelope.msg || failure, Number(envelope.code), envelope);
  return envelope.data;
}

interface Change {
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
  try {
    granted(await ask(path, method, body), failure);
  } catch (error) {
    // It may have been done all the same.
    changeAnswers(QUESTIONS, (last) => last);
    sayFailed(reasonOf(error, NO_NETWORK));
    return false;
  }
  changeAnswers(QUESTIONS);
  showToast({ kind: 'success', title: done, text: next });
  return true;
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
