import { randomInt } from 'node:crypto';
import { createServer, type Server } from 'node:net';

/** Below the numbers that the system gives to outgoing connections and to whoever asks for any port. */
const PORTS = { from: 20_000, pairs: 6000 };

const listening = (port: number) =>
  new Promise<Server | null>((resolve) => {
    const server = createServer().unref();
    server.once('error', () => resolve(null)).listen(port, '127.0.0.1', () => resolve(server));
  });

/**
 * A port that stays a test's own while nobody listens on it: before its service starts, and while that plays dead.
 * Listening on the next one, until this process ends, tells the tests beside it so.
 */
export async function reservePort(): Promise<number> {
  for (let attempt = 0; attempt < 100; attempt++) {
    const port = PORTS.from + 2 * randomInt(PORTS.pairs);
    const mark = await listening(port + 1);
    const probe = mark && (await listening(port));
    if (probe) return new Promise((resolve) => probe.close(() => resolve(port)));
    mark?.close();
  }
  throw new Error('No free port for a test.');
}
