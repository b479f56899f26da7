/** A request that is answered with "no": HTTP status, Chinese text and, where callers test for one, a text code. */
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
/** For unknown ids and for records outside of what the caller may see: the two must look the same. */
export const notFound = (text = '记录不存在') => new Refusal(404, text);
export const conflict = (text: string) => new Refusal(409, text);
