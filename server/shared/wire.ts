import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import { type AddressInfo } from 'node:net';
import { finished } from 'node:stream/promises';
import { promisify } from 'node:util';
import { gzip } from 'node:zlib';

/** An import sends thousands of records in one request. */
const BODY_LIMIT = 10 * 1024 * 1024;

/** A request as sent over the network. `status` and `answer` are set once it has been answered. */
export interface SeenRequest {
  method: string;
  path: string;
  /** Query values; empty ones are left out. */
  query: Partial<Record<string, string>>;
  headers: IncomingMessage['headers'];
  /** The parsed JSON, or the text if it isn't JSON. For a form, its fields and file names. */
  body: unknown;
  status?: number;
  answer?: unknown;
}

/**
 * How a watcher can interfere with a request. `refuse`: close the connection without handling it. `drop`:
 * handle it, but don't send the response. `cut`: send only the first half of the response, in a way that the
 * phone doesn't notice. An object is sent as the response without handling the request.
 */
export type Interference = 'refuse' | 'drop' | 'cut' | { status: number; body: unknown };

/** Called before each request is handled. The request waits until the promise resolves. */
export type Watcher = (request: SeenRequest) => Promise<Interference | undefined>;

/** Returns the whole body as text, or undefined when it is too large. */
async function readText(request: IncomingMessage): Promise<string | undefined> {
  const chunks: Buffer[] = [];
  let size = 0;
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length;
    if (size <= BODY_LIMIT) chunks.push(chunk);
  }
  return size > BODY_LIMIT ? undefined : Buffer.concat(chunks).toString();
}

/** Returns the request without its body. */
export function readRequestHead(request: IncomingMessage): SeenRequest {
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
 * Reads the body: parsed JSON, or the text if it isn't JSON; null if there is none, undefined if it is too
 * large. Forms are left for `receiveForm`.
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
/** Shortest answer worth compressing: smaller ones fit into one packet as they are. */
const WORTH_COMPRESSING = 1024;
const TAKES_GZIP = /(^|,)\s*(gzip|\*)\s*(;\s*q=(?!0(\.0*)?\s*(,|$))|,|$)/i;

/**
 * Sends a JSON response after the whole request has arrived, even if its body is ignored. A client that is
 * still sending would abort the connection and miss an earlier response.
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

/**
 * How long an idle connection stays open. With Node's default of five seconds, a caller on a busy machine may
 * send into a connection that is just being closed.
 */
const IDLE_MS = 120_000;

/** A server on the loopback address that can stop at once and start again. */
export class Host {
  private server: Server | null = null;

  constructor(
    private readonly name: string,
    private readonly answer: (request: IncomingMessage, response: ServerResponse) => Promise<void>,
  ) {}

  /** Starts the server. With port 0, the system picks a free one. */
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
