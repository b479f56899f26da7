import { base64ToText, textToBase64 } from '@/platform/base64';

/** Route parameter that carries all parameters of a screen as JSON, so that values keep their types. */
const PACKED = '__safeRouterPayload__';

/** A path within the app, without query, dots or scheme. Only such a path is accepted as a way back. */
const PLAIN_PATH = /^\/[A-Za-z0-9\-_/]+$/;

/** These replace all open screens, so that going back can't show what the previous user has left open. */
export const SIGN_IN_SCREENS = ['login', 'offline-login', 'network-login'];

type RouteParams = Record<string, unknown>;

const report = (what: string, error: unknown) =>
  console.error('[SafeRouter]', what, error instanceof Error ? error.message : 'Unknown error');

function pack(params: object): string {
  try {
    return textToBase64(JSON.stringify(params));
  } catch (error) {
    report('serialize failed:', error);
    return '';
  }
}

function unpack(packed: unknown): RouteParams | null {
  if (typeof packed !== 'string' || packed === '') return null;
  try {
    // Links from outside the app are decoded twice, which turns a plus into a space.
    const params: unknown = JSON.parse(base64ToText(packed.replaceAll(' ', '+')));
    return typeof params === 'object' && !Array.isArray(params) ? (params as RouteParams | null) : null;
  } catch (error) {
    report('deserialize failed:', error);
    return null;
  }
}

export const packedParam = (params: object) => ({ [PACKED]: pack(params) });

/** Appends the packed parameters to the path, after any query that it has. */
export function pathWithParams(path: string, params: object): string {
  return `${path}${path.includes('?') ? '&' : '?'}${PACKED}=${encodeURIComponent(pack(params))}`;
}

/** Returns the packed parameters if there are any, else the plain ones of the query. */
export function readRouteParams({ [PACKED]: packed, ...plain }: RouteParams): RouteParams {
  const params = unpack(packed);
  return params && Object.keys(params).length > 0 ? params : plain;
}

export function backRoute(from: unknown, defaultRoute: string): string {
  const first: unknown = Array.isArray(from) ? from[0] : from;
  return typeof first === 'string' && PLAIN_PATH.test(first) ? first : defaultRoute;
}
