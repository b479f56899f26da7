import type { IncomingHttpHeaders } from 'node:http';
import type { Readable } from 'node:stream';

import type { Session } from '../accounts/sessions';
import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import type { Fields } from '../base/values';
import type { Received, ReceiveOptions } from './receive';

type ParamNames<Path extends string> = Path extends `${string}:${infer Name}/${infer Rest}`
  ? Name | ParamNames<Rest>
  : Path extends `${string}:${infer Name}`
    ? Name
    : never;

/** What the app tells about the phone; any of it may be missing. */
interface Device {
  token: string | null;
  model: string | null;
  os: string | null;
  type: string | null;
}

/** A parsed request, as passed to the handler of a route. */
export interface Call<Path extends string = string> {
  company: Company;
  /** The `:names` of the path, decoded. */
  params: Record<ParamNames<Path>, string>;
  /** Query values; empty ones are left out, so a missing and an empty filter are the same. */
  query: Partial<Record<string, string>>;
  /** Fields of the JSON body, with keys converted to camel case. */
  body: Fields;
  /** The body as sent. Leads need it, because `customer_name` and `customerName` are different fields there. */
  rawBody: Fields;
  headers: IncomingHttpHeaders;
  device: Device;
  ip: string;
  /** Reads a multipart body. */
  receive(options: ReceiveOptions): Promise<Received>;
}

/** The signed-in user of a request. */
export interface Caller {
  user: User;
  session: Session;
}

/** Use of the token. `signedIn`: required. `open`: optional, but checked if sent. `anonymous`: ignored. */
export type Access = 'signedIn' | 'open' | 'anonymous';

type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE';

export interface Route {
  method: Method;
  path: string;
  access: Access;
  handle(call: Call & Partial<Caller>): unknown;
}

function routesFor<Known>(access: Access) {
  const on =
    (method: Method) =>
    <Path extends string>(path: Path, handle: (call: Call<Path> & Known) => unknown): Route => ({
      method,
      path,
      access,
      handle: handle as unknown as Route['handle'],
    });
  return { get: on('GET'), post: on('POST'), put: on('PUT'), patch: on('PATCH'), delete: on('DELETE') };
}

/**
 * Functions that define routes: `signedIn.get('/api/v1/teams/:teamId/groups', ({ company, user, params }) =>
 * data)`. The handler's result, or what its promise resolves to, is sent as `data`; `undefined` becomes null.
 * To reject the request, throw a `Refusal`.
 */
export const signedIn = routesFor<Caller>('signedIn');
export const open = routesFor<Partial<Caller>>('open');
export const anonymous = routesFor<unknown>('anonymous');

/** Response with more than `data`: another `code` or `msg`, or additional fields. */
export class Answer {
  constructor(
    readonly data: unknown,
    readonly envelope: Fields = {},
  ) {}
}

/** Response that is a file instead of JSON. */
export class FileAnswer {
  constructor(
    readonly headers: Record<string, string | number>,
    readonly body: Buffer | Readable | null,
    readonly status = 200,
  ) {}
}

interface Found {
  route: Route;
  params: Record<string, string>;
}

const decoded = (segment: string) => {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
};

/** Finds the route of a request. A path written out wins over one with a `:name` in the same place. */
export class Router {
  private readonly routes = new Map<string, { route: Route; pattern: string[] }[]>();

  constructor(routes: readonly Route[]) {
    for (const route of routes) {
      const pattern = route.path.split('/');
      const key = this.key(route.method, pattern);
      const others = this.routes.get(key) ?? [];
      if (others.some((other) => other.route.path === route.path)) {
        throw new Error(`Two routes for ${route.method} ${route.path}`);
      }
      this.routes.set(key, [...others, { route, pattern }]);
    }
    const names = (pattern: string[]) => pattern.filter((part) => part.startsWith(':')).length;
    for (const group of this.routes.values()) group.sort((a, b) => names(a.pattern) - names(b.pattern));
  }

  private key(method: string, segments: string[]) {
    return `${method} ${segments.length}`;
  }

  find(method: string, path: string): Found | null {
    const segments = path.split('/');
    for (const { route, pattern } of this.routes.get(this.key(method, segments)) ?? []) {
      if (!pattern.every((part, i) => (part.startsWith(':') ? segments[i] !== '' : part === segments[i])))
        continue;
      const params: Record<string, string> = {};
      pattern.forEach((part, i) => {
        if (part.startsWith(':')) params[part.slice(1)] = decoded(segments[i]!);
      });
      return { route, params };
    }
    return null;
  }
}
