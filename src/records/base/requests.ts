import { type ApiAnswer, LONG_TIMEOUT_MS, NoAnswerError, NOT_REACHED } from '@/core/backend/apiClient';
import { type ApiEnvelope, isSuccess, readEnvelope, type SuccessRule } from '@/core/backend/envelope';

import { hasValue } from './fields';

/** Helpers that build requests to the backend and evaluate the answers. */

export const requestOptions = (method: string, body?: unknown) => ({
  method,
  body: body === undefined ? undefined : JSON.stringify(body),
});

/** Returns options with a longer timeout, for imports and for uploads in the background. */
export const patientRequestOptions = (method: string, body: unknown) => ({
  ...requestOptions(method, body),
  timeLimitMs: LONG_TIMEOUT_MS,
});

/** Builds a query string, leaving out names without a value. */
export function query(values: Readonly<Record<string, unknown>>): string {
  const parameters = new URLSearchParams();
  for (const [name, value] of Object.entries(values)) {
    if (hasValue(value)) parameters.append(name, String(value));
  }
  return parameters.toString();
}

export class RefusedError extends Error {
  /** The HTTP status, or the status in the answer's body if only that reports an error. */
  readonly status: number;
  /** Whether the backend itself has refused the request, so that a retry would be refused as well. */
  readonly isFinal: boolean;

  constructor(message: string, httpStatus: number, { code }: ApiEnvelope = {}) {
    super(message);
    this.name = 'RefusedError';
    const status = httpStatus < 300 && Number(code) >= 400 ? Number(code) : httpStatus;
    this.status = status;
    const isOwn = code !== undefined && status >= 400 && status < 500;
    // A text instead of a numeric code means that the session has expired.
    const endsSession = status === 401 || (status === 403 && typeof code !== 'number');
    this.isFinal = status === 413 || (isOwn && !endsSession && ![408, 429].includes(status));
  }
}

export const isRefusal = (error: unknown): error is RefusedError =>
  error instanceof RefusedError && error.isFinal;

/** Tells whether a request failed without an answer from the backend, which may still have processed it. */
export const isUnanswered = (error: unknown): boolean =>
  error instanceof NoAnswerError || (error instanceof RefusedError && NOT_REACHED.includes(error.status));

/**
 * Returns the data of a successful answer. Otherwise throws with the backend's reason, or with `failure` and
 * the HTTP status.
 */
export async function acceptedData<Data>(
  answer: ApiAnswer,
  failure: string,
  rule: SuccessRule = 'code200',
): Promise<Data | undefined> {
  const envelope = await readEnvelope<Data>(answer);
  if (isSuccess(answer, envelope, rule)) return envelope.data;
  throw new RefusedError(envelope.msg || `${failure}（HTTP ${answer.status}）`, answer.status, envelope);
}
