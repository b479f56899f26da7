/** The services that the app talks to, and the processes that run beside them. */
import { spawn } from 'node:child_process';
import net from 'node:net';

import { KEYS } from '../../server/outside/lookup/keys.mjs';
import { root } from './project.mjs';

const isFreeOn = (host, port) =>
  new Promise((resolve) => {
    const probe = net.createServer();
    // Without IPv6, nothing can listen on its address.
    probe.once('error', ({ code }) => resolve(code === 'EADDRNOTAVAIL' || code === 'EAFNOSUPPORT'));
    probe.listen(port, host, () => probe.close(() => resolve(true)));
  });

/** Checks both addresses of `localhost`, since browsers may open another program that listens on only one. */
const isFree = async (port) => (await isFreeOn('127.0.0.1', port)) && (await isFreeOn('::1', port));

/**
 * Returns the wanted port, or the next free one after it.
 *
 * @param {number} wanted
 * @param {number[]} [taken] ports that were given out already, though nothing listens there yet
 */
export async function freePort(wanted, taken = []) {
  for (let port = wanted; port < wanted + 100; port++) {
    if (!taken.includes(port) && (await isFree(port))) return port;
  }
  throw new Error(`No free port from ${wanted} on.`);
}

const accepts = (port) =>
  new Promise((resolve) => {
    const socket = net.connect(port, '127.0.0.1');
    socket.once('connect', () => resolve(socket.destroy() && true));
    socket.once('error', () => resolve(false));
  });

/** Returns this machine's time zone, or undefined if `TZ` names none: then the backend uses its default. */
function timeZone() {
  const { timeZone } = Intl.DateTimeFormat().resolvedOptions();
  try {
    Intl.DateTimeFormat('en', { timeZone });
    return timeZone;
  } catch {
    return undefined;
  }
}

/**
 * Starts the company's and the outside services on the wanted ports or the next free ones, and waits until
 * both answer. The company's uses the time zone of this machine, as a browser on it does.
 */
export async function startServices() {
  const companyPort = await freePort(Number(process.env.COMPANY_PORT) || 4100);
  const outsidePort = await freePort(Number(process.env.OUTSIDE_PORT) || 4200, [companyPort]);
  const child = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    cwd: root,
    stdio: 'inherit',
    env: {
      SERVICE_TZ: timeZone(),
      ...process.env,
      COMPANY_PORT: String(companyPort),
      OUTSIDE_PORT: String(outsidePort),
    },
  });
  // Ends the services even if another step of the start fails.
  process.once('exit', () => child.kill());
  while (!((await accepts(companyPort)) && (await accepts(outsidePort)))) {
    if (child.exitCode !== null || child.signalCode !== null) throw new Error('The services did not start.');
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return {
    child,
    addresses: {
      apiBase: `http://127.0.0.1:${companyPort}`,
      outsideBase: `http://127.0.0.1:${outsidePort}`,
      llmKey: KEYS.llm,
    },
  };
}

/** Ends the child processes with this process, however it ends, and this process with any of them. */
export function liveTogether(children, onEnd = () => {}) {
  let ending = false;
  const end = (code) => {
    if (ending) return;
    ending = true;
    onEnd();
    const running = children.filter((child) => child.exitCode === null && child.signalCode === null);
    const ended = running.map((child) => new Promise((resolve) => child.once('exit', resolve)));
    for (const child of running) child.kill('SIGTERM');
    Promise.all(ended).then(() => process.exit(code));
    setTimeout(() => {
      for (const child of running) child.kill('SIGKILL');
    }, 5000).unref();
  };
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => end(0));
  for (const child of children) child.once('exit', (code) => end(code ?? 1));
}
