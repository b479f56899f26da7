import { request } from '@/core/backend/apiClient';
import { parseJson } from '@/core/lib/json';

export interface OutsideAnswer {
  ok: boolean;
  status: number;
  /** Undefined when it isn't JSON. */
  body: unknown;
  /** The beginning of the unparsed body, for messages. */
  excerpt: string;
}

export const NO_ANSWER = '网络请求失败';
const EXCERPT_LENGTH = 200;

/** Sends a request to an external service. Errors don't mention the URL, which may contain a key. */
export async function askOutside(
  address: string,
  options: Parameters<typeof request>[1] = {},
): Promise<OutsideAnswer> {
  try {
    const answer = await request(address, options);
    const text = await answer.text();
    return {
      ok: answer.ok,
      status: answer.status,
      body: parseJson(text),
      excerpt: text.slice(0, EXCERPT_LENGTH),
    };
  } catch {
    throw new Error(NO_ANSWER);
  }
}

type Values = Record<string, string | number>;

export const formText = (values: Values): string =>
  Object.entries(values)
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`)
    .join('&');

/** Appends query parameters. The address may already have some. */
export const withQuery = (address: string, values: Values): string =>
  `${address}${address.includes('?') ? '&' : '?'}${formText(values)}`;

export const JSON_CONTENT = { 'Content-Type': 'application/json' };

export const bearer = (key: string) => ({ Authorization: `Bearer ${key}` });
