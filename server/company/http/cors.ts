import { type IncomingMessage, type ServerResponse } from 'node:http';

const DEFAULT_ORIGINS = 'http://localhost:*,http://127.0.0.1:*';
const ALLOWED = {
  'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE',
  'Access-Control-Allow-Headers':
    'authorization, content-type, x-device-token, x-device-model, x-device-os, x-device-type',
  'Access-Control-Max-Age': '600',
};

/** Allows the origins of a comma-separated list, in which `*` as port means any port, to use the service. */
export function corsFor(origins = DEFAULT_ORIGINS) {
  const list = origins.split(',').map((origin) => origin.trim());
  const allows = (origin: string) => list.includes(origin) || list.includes(origin.replace(/:\d+$/, ':*'));

  /** Sets the CORS headers. Returns true if the request was a preflight and has been answered. */
  return (request: IncomingMessage, response: ServerResponse): boolean => {
    const { origin } = request.headers;
    response.setHeader('Vary', 'Origin');
    const allowed = !!origin && allows(origin);
    if (allowed) response.setHeader('Access-Control-Allow-Origin', origin);
    if (request.method !== 'OPTIONS') return false;
    response.writeHead(204, allowed ? ALLOWED : {}).end();
    return true;
  };
}
