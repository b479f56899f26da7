import { apiFetch } from '@/core/backend/apiClient';
import { type ApiEnvelope, type ReadableAnswer, readEnvelope } from '@/core/backend/envelope';
import { reasonOf } from '@/core/lib/errors';
import { changeAnswers } from '@/records/base/answers/lastAnswers';
import { RefusedError, requestOptions } from '@/records/base/requests';
import { showConfirm } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

/** Requests of the administration screens, for which `code` 200 means success. */

const NO_NETWORK = '网络错误';

/** Prefix of the names under which these screens cache answers. */
export const ANSWER_PREFIX = 'administration ';

export const sayFailed = (title: string) => showToast({ kind: 'error', title });

/** Tells the user why the input isn't sent. */
export const sayInputProblem = (title: string): void => showToast({ kind: 'info', title });

async function envelopeOf<Data>(answer: ReadableAnswer): Promise<ApiEnvelope<Data>> {
  const envelope = await readEnvelope<Data>(answer);
  if (Object.keys(envelope).length === 0) throw new Error(NO_NETWORK);
  return envelope;
}

/** Sends a request. Throws when there is no valid answer; a refusal is returned like any other. */
export const ask = async <Data>(path: string, method = 'GET', body?: object): Promise<ApiEnvelope<Data>> =>
  envelopeOf(await apiFetch(path, requestOptions(method, body)));

/**
 * Works like `ask`, but the HTTP status tells about success, whatever the `code`. A successful answer may lack
 * an envelope.
 */
export async function askByStatus<Data>(path: string): Promise<ApiEnvelope<Data>> {
  const answer = await apiFetch(path);
  return answer.ok
    ? { ...(await readEnvelope<Data>(answer)), code: 200 }
    : { ...(await envelopeOf<Data>(answer)), code: answer.status };
}

export const isGranted = ({ code }: ApiEnvelope): boolean => code === 200;

/**
 * Returns the data of a successful answer. Throws when it is a refusal, with the backend's reason or else with
 * `failure`.
 */
export function granted<Data>(envelope: ApiEnvelope<Data>, failure = '加载失败'): Data | undefined {
  if (!isGranted(envelope)) throw new RefusedError(envelope.msg || failure, Number(envelope.code), envelope);
  return envelope.data;
}

interface Change {
  method: 'POST' | 'PATCH' | 'DELETE';
  path: string;
  body?: object;
  done: string;
  /** Second line of the success message. */
  next?: string;
  failure: string;
}

/** Sends a change and tells the user the result. Returns whether it succeeded. */
export async function send({ method, path, body, done, next, failure }: Change): Promise<boolean> {
  try {
    granted(await ask(path, method, body), failure);
  } catch (error) {
    // The change may have been made all the same, so requests in flight must not be reused.
    changeAnswers(ANSWER_PREFIX, (last) => last);
    sayFailed(reasonOf(error, NO_NETWORK));
    return false;
  }
  changeAnswers(ANSWER_PREFIX);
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

/**
 * Sends a change once the user has confirmed it. `reload` also follows a failed one: an earlier attempt whose
 * answer was lost, or a colleague, may have made the same change.
 */
export function sendIfConfirmed(
  { title, message, action, danger = true }: Question,
  change: Change,
  reload: () => unknown,
): void {
  const onConfirm = () => void send(change).then(reload);
  showConfirm(title, message, onConfirm, { confirmText: action, danger });
}
