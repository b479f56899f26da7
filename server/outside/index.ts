import { type IncomingMessage, type ServerResponse } from 'node:http';

import { Host, readBody, readRequestHead, type SeenRequest, type Watcher, writeJson } from '../shared/wire';
import { languageModels } from './lookup/languageModels';
import { registries } from './lookup/registries';
import { webSearches } from './lookup/webSearches';
import { mapLibrary } from './mapLibrary';
import { mapPlatform } from './mapPlatform';

/** A JSON answer, or any other content with its type. */
export type OutsideAnswer =
  { status?: number; json: unknown } | { status?: number; type: string; text: string };

/** Simulates an external service. Returns undefined for requests that are meant for another service. */
export type OutsideService = (request: SeenRequest) => OutsideAnswer | undefined;

/** All simulated services, which share one address. */
const services: OutsideService[] = [languageModels, webSearches, registries, mapPlatform, mapLibrary];

/**
 * Simulates services that don't belong to the company. Their data is invented, and the same request always gets
 * the same response.
 */
class Outside extends Host {
  constructor(private readonly watcher?: Watcher) {
    super('outside', (request, response) => this.respond(request, response));
  }

  private async respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // Like the real services, allows requests from any origin and with any headers.
    response.setHeader('Access-Control-Allow-Origin', '*');
    if (request.method === 'OPTIONS') {
      const wanted = request.headers['access-control-request-headers'] ?? '';
      response.writeHead(204, {
        'Access-Control-Allow-Headers': wanted,
        'Access-Control-Allow-Methods': 'GET, POST',
      });
      response.end();
      return;
    }

    const seen = readRequestHead(request);
    seen.body = await readBody(request);
    const interference = await this.watcher?.(seen);
    if (typeof interference === 'string') {
      response.destroy();
      return;
    }
    if (interference) {
      await writeJson(response, seen, interference.status, interference.body);
      return;
    }

    let answer: OutsideAnswer | undefined;
    for (const service of services) answer ??= service(seen);
    answer ??= { status: 404, json: { error: 'not found' } };
    if ('json' in answer) {
      await writeJson(response, seen, answer.status ?? 200, answer.json);
    } else {
      seen.status = answer.status ?? 200;
      response.writeHead(seen.status, { 'Content-Type': `${answer.type}; charset=utf-8` }).end(answer.text);
    }
  }
}

export const createOutside = (watcher?: Watcher) => new Outside(watcher);
