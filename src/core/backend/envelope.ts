/** The backend's JSON answer. Which sign counts as success differs by family of paths. */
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

/** A body that is no JSON object reads as the empty envelope. */
export async function readEnvelope<Data = unknown>(answer: ReadableAnswer): Promise<ApiEnvelope<Data>> {
  try {
    const body = await answer.json();
    return body !== null && typeof body === 'object' ? (body as ApiEnvelope<Data>) : {};
  } catch {
    return {};
  }
}

/**
 * - `status`: the HTTP status, whatever `code` says but a refusal (customers): taken for a yes, the no of a gateway that
 *   answers everything with 200 would lose a new customer;
 * - `code200`: HTTP success and `code` 200 (most families);
 * - `created`: as `code200`, and 201 counts too (some creates);
 * - `code0`: `code` 0 alone (customer timeline).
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

/** Lists come as `data.list`, `data.records` or `data` itself. */
export function listOf<Item>(data: unknown): Item[] {
  const holder = data as { list?: unknown; records?: unknown } | null | undefined;
  for (const candidate of [holder?.list, holder?.records, data]) {
    if (Array.isArray(candidate)) return candidate as Item[];
  }
  return [];
}
