import { base64ToText, textToBase64 } from '@/platform/base64';

/** The one route parameter in which a screen's parameters travel, so that every value arrives as it was sent. */
const PACKED = '__safeRouterPayload__';

/** A path of the app without query, dots or scheme: where a way back may lead. */
const PLAIN_PATH = /^\/[A-Za-z0-9\-_/]+$/;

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
    // A link from outside is decoded twice, which turns a plus into a blank.
    const params: unknown = JSON.parse(base64ToText(packed.replaceAll(' ', '+')));
    return typeof params === 'object' && !Array.isArray(params) ? (params as RouteParams | null) : null;
  } catch (error) {
    report('deserialize failed:', error);
    return null;
  }
}

export const packedParam = (params: object) => ({ [PACKED]: pack(params) });

/** The path as the router takes it, with the parameters packed behind whatever query it has. */
export function pathWithParams(path: string, params: object): string {
  return `${path}${path.includes('?') ? '&' : '?'}${PACKED}=${encodeURIComponent(pack(params))}`;
}

/** What a screen sees: the packed parameters if there are any, else the plain ones of the path's query. */
export function readRouteParams({ [PACKED]: packed, ...plain }: RouteParams): RouteParams {
  const params = unpack(packed);
  return params && Object.keys(params).length > 0 ? params : plain;
}

export function backRoute(from: unknown, defaultRoute: string): string {
  const first: unknown = Array.isArray(from) ? from[0] : from;
  return typeof first === 'string' && PLAIN_PATH.test(first) ? first : defaultRoute;
}
