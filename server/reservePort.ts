import { randomInt } from 'node:crypto';
import { createServer, type Server } from 'node:net';

/** Outside the range of ports that the system assigns automatically. */
const PORTS = { from: 20_000, pairs: 6000 };

const listening = (port: number) =>
  new Promise<Server | null>((resolve) => {
    const server = createServer().unref();
    server.once('error', () => resolve(null)).listen(port, '127.0.0.1', () => resolve(server));
  });

/**
 * Reserves a port for a test, even while no server is listening on it, for example when the test simulates an
 * outage. To mark the port as taken, this process keeps listening on the next one until it ends.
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
