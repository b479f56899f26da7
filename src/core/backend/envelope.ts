/** JSON body of a backend response. How it signals success depends on the endpoint: see `SuccessRule`. */
export interface ApiEnvelope<Data = unknown> {
  code?: number | string;
  msg?: string;
  message?: string;
  error?: string;
  data?: Data;
}

export interface ReadableAnswer {
  ok: boolean;
  status: number;
  json(): Promise<unknown>;
}

/** Reads the body; returns an empty envelope if it isn't a JSON object. */
export async function readEnvelope<Data = unknown>(answer: ReadableAnswer): Promise<ApiEnvelope<Data>> {
  try {
    const body = await answer.json();
    return body !== null && typeof body === 'object' ? (body as ApiEnvelope<Data>) : {};
  } catch {
    return {};
  }
}

/**
 * How an endpoint signals success.
 * - `status`: the HTTP status, unless `code` is a 4xx or 5xx (customers).
 * - `code200`: HTTP success and `code` 200 (most endpoints).
 * - `created`: like `code200`, but 201 counts too (some creates).
 * - `code0`: `code` 0 alone (customer timeline).
 *
 * `status` looks at `code` because some gateways answer everything with 200: a new customer would be lost if
 * their refusal counted as success.
 */
export type SuccessRule = 'status' | 'code200' | 'created' | 'code0';

export function isSuccess(answer: { ok: boolean }, envelope: ApiEnvelope, rule: SuccessRule): boolean {
  switch (rule) {
    case 'status':
      return answer.ok && !/^[45]\d\d$/.test(String(envelope.code));
    case 'code200':
      return answer.ok && envelope.code === 200;
    case 'created':
      return answer.ok && (envelope.code === 200 || envelope.code === 201);
    case 'code0':
      return envelope.code === 0;
  }
}

/** Returns the list in `data.list`, `data.records` or `data` itself; empty if there is none. */
export function listOf<Item>(data: unknown): Item[] {
  const holder = data as { list?: unknown; records?: unknown } | null | undefined;
  for (const candidate of [holder?.list, holder?.records, data]) {
    if (Array.isArray(candidate)) return candidate as Item[];
  }
  return [];
}
