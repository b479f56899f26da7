/** Error that rejects a request, with the HTTP status, a Chinese text and, if clients need it, a text code. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    text: string,
    readonly code: string | number = status,
  ) {
    super(text);
  }
}

export const badInput = (text: string) => new Refusal(400, text);
export const forbidden = (text = '没有权限') => new Refusal(403, text);
/**
 * Returns the error for a missing record. Also used for records that the caller may not see, so that nobody
 * can tell the two apart.
 */
export const notFound = (text = '记录不存在') => new Refusal(404, text);
export const conflict = (text: string) => new Refusal(409, text);
