import { type ApiAnswer, NoAnswerError, NOT_REACHED, PATIENT_MS } from '@/core/backend/apiClient';
import { type ApiEnvelope, isSuccess, readEnvelope, type SuccessRule } from '@/core/backend/envelope';

import { hasValue } from './fields';

/** How the records' requests to the backend are written and their answers judged. */

export const sent = (method: string, body?: unknown) => ({
  method,
  body: body === undefined ? undefined : JSON.stringify(body),
});

/** For imports, and for what is sent while its user goes on working. */
export const sentPatiently = (method: string, body: unknown) => ({
  ...sent(method, body),
  timeLimitMs: PATIENT_MS,
});

/** Names with their values, those without one left out. */
export function query(values: Readonly<Record<string, unknown>>): string {
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(values)) {
    if (hasValue(value)) parameters.append(name, String(value));
  }
  return parameters.toString();
}

export class RefusedError extends Error {
  /** The HTTP status, or that of the envelope where it alone says no. */
  readonly status: number;
  /** The backend itself has decided: the same request would be refused again. */
  readonly isFinal: boolean;

  constructor(message: string, httpStatus: number, { code }: ApiEnvelope = {}) {
    super(message);
    this.name = 'RefusedError';
    const status = httpStatus < 300 && Number(code) >= 400 ? Number(code) : httpStatus;
    this.status = status;
    const isOwn = code !== undefined && status >= 400 && status < 500;
    // A text in place of the number says that the session has ended.
    const endsSession = status === 401 || (status === 403 && typeof code !== 'number');
    this.isFinal = status === 413 || (isOwn && !endsSession && ![408, 429].includes(status));
  }
}

export const isRefusal = (error: unknown): error is RefusedError =>
  error instanceof RefusedError && error.isFinal;

/** The backend itself has said nothing: it may have done the work. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof NoAnswerError || (error instanceof RefusedError && NOT_REACHED.includes(error.status));

/** What an accepted answer holds. A refusal fails with the backend's reason, else with what failed and the status. */
export async function acceptedData<Data>(
  answer: ApiAnswer,
  failure: string,
  rule: SuccessRule = 'code200',
): Promise<Data | undefined> {
  const envelope = await readEnvelope<Data>(answer);
  if (isSuccess(answer, envelope, rule)) return envelope.data;
  throw new RefusedError(envelope.msg || `${failure}（HTTP ${answer.status}）`, answer.status, envelope);
}
