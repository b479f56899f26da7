import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';

import {
  Host,
  readBody,
  readRequestHead,
  type SeenRequest,
  type Watcher,
  writeJson,
} from '../../shared/wire';
import { authenticate } from '../accounts/sessions';
import type { Company } from '../base/company';
import { camelKeys, type Fields, isFields } from '../base/values';
import { corsFor } from './cors';
import { isReadable } from './readable';
import { receiveForm } from './receive';
import { badInput, notFound, Refusal } from './refusal';
import { type Access, Answer, type Call, type Caller, FileAnswer, Router } from './routes';

const header = (request: IncomingMessage, name: string) => {
  const value = request.headers[name];
  return (typeof value === 'string' && value.trim()) || null;
};

const tokenOf = (request: IncomingMessage) =>
  /^Bearer\s+(\S+)$/i.exec(request.headers.authorization ?? '')?.[1] ?? null;

function identifyCaller(company: Company, access: Access, token: string | null): Partial<Caller> {
  if (access === 'anonymous' || (access === 'open' && !token)) return {};
  return authenticate(company, token);
}

function refusalFor(error: unknown, seen: SeenRequest): Refusal {
  if (error instanceof Refusal) return error;
  console.error('[company]', seen.method, seen.path, error);
  return new Refusal(500, '服务器内部错误');
}

/** Contains the text under three names, because clients read different ones. */
function refusalBody({ code, message }: Refusal): Fields {
  return { code, msg: message, message, error: message, data: null };
}

function envelope(result: unknown, code: number): Fields {
  const { data, envelope: more } = result instanceof Answer ? result : new Answer(result);
  return { code, msg: 'ok', message: more.msg ?? 'ok', data: data ?? null, ...more };
}

/** HTTP server of the backend: parses requests, checks the token, calls the route and sends the response. */
export class Service extends Host {
  private readonly router: Router;
  private readonly successCodes = new Map<unknown, number>();
  private readonly cors: ReturnType<typeof corsFor>;

  constructor(
    private readonly company: Company,
    private readonly watcher?: Watcher,
  ) {
    super('company', (request, response) => this.respond(request, response));
    for (const family of company.families) {
      for (const route of family.routes) this.successCodes.set(route, family.successCode ?? 200);
    }
    this.router = new Router(company.families.flatMap(({ routes }) => routes));
    this.cors = corsFor(company.env.CORS_ORIGINS);
  }

  private async respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (this.cors(request, response)) return;

    const seen = readRequestHead(request);
    seen.body = await readBody(request);
    const interference = await this.watcher?.(seen);
    if (interference === 'refuse') {
      response.destroy();
      return;
    }
    if (typeof interference === 'object') {
      await writeJson(response, seen, interference.status, interference.body);
      return;
    }

    const result = await this.work(request, seen).catch((error: unknown) => refusalFor(error, seen));
    const isCut = interference === 'cut';
    if (interference === 'drop') {
      seen.status = result instanceof Refusal ? result.status : 200;
      response.destroy();
    } else if (result instanceof FileAnswer) {
      seen.status = result.status;
      response.writeHead(result.status, result.headers);
      if (result.body instanceof Readable) await pipeline(result.body, response);
      else response.end(result.body);
    } else if (result instanceof Refusal) {
      await writeJson(response, seen, result.status, refusalBody(result), { isCut });
    } else {
      await writeJson(response, seen, 200, result, { isCut });
    }
  }

  private async work(request: IncomingMessage, seen: SeenRequest): Promise<Fields | FileAnswer> {
    const found = this.router.find(seen.method, seen.path);
    if (!found) throw notFound('接口不存在');
    const caller = identifyCaller(this.company, found.route.access, tokenOf(request));
    const { body } = seen;
    if (body === undefined) throw new Refusal(413, '请求内容过大');
    const isRecord = body === null || isFields(body) || seen.method === 'GET';
    if (!isRecord || !isReadable(body)) throw badInput('请求内容无法读取');

    const call: Call & Partial<Caller> = {
      ...caller,
      company: this.company,
      params: found.params,
      query: seen.query,
      body: isFields(body) ? camelKeys(body) : {},
      rawBody: isFields(body) ? body : {},
      headers: request.headers,
      device: {
        token: header(request, 'x-device-token'),
        model: header(request, 'x-device-model'),
        os: header(request, 'x-device-os'),
        type: header(request, 'x-device-type'),
      },
      ip: request.socket.remoteAddress ?? '',
      receive: async (options) => {
        const received = await receiveForm(request, options);
        seen.body = { ...received.fields, files: received.files.map(({ name }) => name) };
        return received;
      },
    };
    const result = await found.route.handle(call);
    return result instanceof FileAnswer ? result : envelope(result, this.successCodes.get(found.route)!);
  }
}
