import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';

import { onTestFinished } from 'vitest';

/** Responses are sent in chunks of this size, so that simultaneous ones share the bandwidth. */
const PIECE = 8 * 1024;

/**
 * Starts a proxy to the backend with a limited total bandwidth and a delay for each request. CORS preflight
 * requests aren't slowed down, since a phone doesn't send any.
 */
export async function slowLine(backend: string, bytesPerSecond: number, latencyMs: number) {
  const line = { url: '', down: 0, requests: [] as string[] };
  let isFreeAt = 0;
  const carry = async (bytes: number) => {
    isFreeAt = Math.max(Date.now(), isFreeAt) + (bytes / bytesPerSecond) * 1000;
    await delay(isFreeAt - Date.now());
  };

  const pass = async (request: http.IncomingMessage, response: http.ServerResponse) => {
    const { method, url, headers } = request;
    const body = await buffer(request);
    const isSlow = method !== 'OPTIONS';
    if (isSlow) {
      line.requests.push(`${method} ${url}`);
      await delay(latencyMs);
      await carry(body.length);
    }
    const answer = await new Promise<http.IncomingMessage>((resolve, reject) =>
      http
        .request(backend + url, { method, headers }, resolve)
        .on('error', reject)
        .end(body),
    );
    response.writeHead(answer.statusCode!, answer.headers);
    for await (const given of answer as AsyncIterable<Buffer>) {
      for (let start = 0; start < given.length; start += PIECE) {
        const piece = given.subarray(start, start + PIECE);
        if (isSlow) await carry(piece.length);
        if (isSlow) line.down += piece.length;
        response.write(piece);
      }
    }
    response.end();
  };
  const server = http.createServer((request, response) => {
    pass(request, response).catch(() => response.destroy());
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  line.url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  return line;
}
