import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo } from 'node:net';
import { finished } from 'node:stream/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';

/** An import sends thousands of records in one request. */
const BODY_LIMIT = 10 * 1024 * 1024;

/** A request as it went over the wire, for whoever watches. `status` and `answer` are there once it was answered. */
export interface SeenRequest {
  method: string;
  path: string;
  /** Query values; empty ones are left out. */
  query: Partial<Record<string, string>>;
  headers: IncomingMessage['headers'];
  /** JSON as it was sent, or the text when it is none; for a form its fields, and its files by name. */
  body: unknown;
  status?: number;
  answer?: unknown;
}

/**
 * What a watcher may do to a request: end it unread (`refuse`), do the work but let the answer get lost (`drop`) or
 * break off in a way that the caller's phone doesn't notice (`cut`), or answer in the service's place.
 */
export type Interference = 'refuse' | 'drop' | 'cut' | { status: number; body: unknown };

/** Sees each request before the work is done, and may hold it up by not settling. */
export type Watcher = (request: SeenRequest) => Promise<Interference | undefined>;

/** The whole body as text; undefined when it is beyond the limit. */
async function readText(request: IncomingMessage): Promise<string | undefined> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size <= BODY_LIMIT) chunks.push(chunk);
  }
  return size > BODY_LIMIT ? undefined : Buffer.concat(chunks).toString();
}

/** The request without its body. */
export function seeHead(request: IncomingMessage): SeenRequest {
  const url = new URL(request.url ?? '/', 'http://service');
  return {
    method: request.method ?? 'GET',
    path: url.pathname,
    query: Object.fromEntries([...url.searchParams].filter(([, value]) => value !== '')),
    headers: request.headers,
    body: null,
  };
}

/**
 * The body: parsed JSON, or the text when it is none; null without one, undefined when it is too large. A form is left
 * for others to read.
 */
export async function readBody(request: IncomingMessage): Promise<unknown> {
  if (request.headers['content-type']?.startsWith('multipart/')) return null;
  const text = await readText(request);
  if (!text) return text === undefined ? undefined : null;
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

const compressed = promisify(gzip);
/** Shorter answers fit into one packet as they are. */
const WORTH_COMPRESSING = 1024;
const TAKES_GZIP = /(^|,)\s*(gzip|\*)\s*(;\s*q=(?!0(\.0*)?\s*(,|$))|,|$)/i;

/**
 * Answers once the request has come to its end, read or not: a caller that is still sending breaks the connection off
 * and never hears an answer that comes before.
 */
export async function writeJson(
  response: ServerResponse,
  seen: SeenRequest,
  status: number,
  body: unknown,
  { isCut = false } = {},
): Promise<void> {
  seen.status = status;
  seen.answer = body;
  await finished(response.req.resume());
  const text = JSON.stringify(body);
  const plain = Buffer.from(isCut ? text.slice(0, text.length / 2) : text);
  const isSmaller =
    plain.length > WORTH_COMPRESSING && TAKES_GZIP.test(String(seen.headers['accept-encoding'] ?? ''));
  const bytes = isSmaller ? await compressed(plain) : plain;
  response.appendHeader('Vary', 'Accept-Encoding');
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': bytes.length,
    ...(isSmaller && { 'Content-Encoding': 'gzip' }),
  });
  response.end(bytes);
}

/** With Node's five seconds, a caller on a busy machine sends into a connection that is just being closed. */
const IDLE_MS = 120_000;

/** A server on the loopback address that can stop at once and start again. */
export class Host {
  private server: Server | null = null;

  constructor(
    private readonly name: string,
    private readonly answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
  ) {}

  /** Port 0 lets the system pick one. */
  async start(port: number): Promise<{ url: string }> {
    const server = createServer((request, response) => {
      this.answer(request, response).catch((error: unknown) => {
        const gone =
          (error as NodeJS.ErrnoException).code === 'ERR_STREAM_PREMATURE_CLOSE' || !request.complete;
        if (!gone) console.error(`[${this.name}]`, request.method, request.url, error);
        response.destroy();
      });
    });
    server.keepAliveTimeout = IDLE_MS;
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, '127.0.0.1', resolve);
    });
    this.server = server;
    return { url: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
  }

  async stop(): Promise<void> {
    const server = this.server;
    this.server = null;
    if (!server) return;
    const closed = new Promise((resolve) => server.close(resolve));
    server.closeAllConnections();
    await closed;
  }
}
