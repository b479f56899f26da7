/** Shared by the commands of this folder. Uses only Node.js's own modules: it runs before any installation. */
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import net from 'node:net';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

import { KEYS } from '../../server/outside/lookup/keys.mjs';

export const root = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '../..');
export const inProject = (...parts) => path.join(root, ...parts);

export const webFolder = inProject('dist');
export const galleryFolder = inProject('node_modules', '.cache', 'gallery');
const phoneFolder = inProject('node_modules', '.cache', 'phone');

/** The sources of both builds. */
const SOURCE_FOLDERS = ['src', 'assets', 'config', 'public'];
const SOURCE_FILES = [
  'app.config.ts',
  'babel.config.js',
  'metro.config.js',
  'package-lock.json',
  'tsconfig.json',
];

/**
 * Runs a program to its end. Its output is shown as it comes, or kept and given back when `quiet`.
 * @param {string} command
 * @param {string[]} args
 * @param {{ quiet?: boolean, env?: Record<string, string | undefined>, cwd?: string }} [options]
 * @returns {Promise<{ code: number, output: string }>}
 */
export function run(command, args, { quiet = false, env = {}, cwd = root } = {}) {
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd,
      env: { ...process.env, ...env },
      stdio: quiet ? ['ignore', 'pipe', 'pipe'] : 'inherit',
      shell: process.platform === 'win32',
    });
    let output = '';
    child.stdout?.on('data', (part) => (output += part));
    child.stderr?.on('data', (part) => (output += part));
    child.on('error', (error) => resolve({ code: 127, output: `${output}${error.message}\n` }));
    child.on('close', (code) => resolve({ code: code ?? 1, output }));
  });
}

/** Returns the path of a program that the project's packages provide. */
export const tool = (name) => inProject('node_modules', '.bin', name);

/** Compares the installed packages with the lock file: if that has changed, they have to be installed again. */
function packagesAreInstalled() {
  const read = (file) => JSON.parse(fs.readFileSync(inProject(file), 'utf8')).packages;
  try {
    const installed = read('node_modules/.package-lock.json');
    return Object.entries(read('package-lock.json')).every(
      ([name, wanted]) => name === '' || wanted.optional || installed[name]?.version === wanted.version,
    );
  } catch {
    return false;
  }
}

/** The oldest version that the app's packages run on. */
const OLDEST_NODE = [20, 19];

export async function ensurePackages() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < OLDEST_NODE[0] || (major === OLDEST_NODE[0] && minor < OLDEST_NODE[1])) {
    throw new Error(
      `This needs Node.js ${OLDEST_NODE.join('.')} or later; here is ${process.versions.node}.`,
    );
  }
  if (packagesAreInstalled()) return;
  console.log('Installing packages (some minutes the first time)…');
  const { code } = await run('npm', ['ci', '--loglevel=error']);
  if (code !== 0) throw new Error('The packages could not be installed.');
}

function filesBelow(folder) {
  return fs
    .readdirSync(folder, { withFileTypes: true, recursive: true })
    .filter((entry) => entry.isFile() && !/\.(test|node)\.tsx?$/.test(entry.name))
    .map((entry) => path.join(entry.parentPath ?? entry.path, entry.name));
}

function sourcesHash() {
  const hash = createHash('sha256');
  const files = [
    ...SOURCE_FOLDERS.flatMap((folder) => filesBelow(inProject(folder))),
    ...SOURCE_FILES.map((file) => inProject(file)),
  ];
  for (const file of files.sort()) {
    hash.update(path.relative(root, file)).update('\0').update(fs.readFileSync(file)).update('\0');
  }
  for (const name of Object.keys(process.env).sort()) {
    if (name.startsWith('EXPO_PUBLIC_')) hash.update(`${name}=${process.env[name]}\0`);
  }
  return hash.digest('hex');
}

/**
 * Exports the app unless the folder holds an export of the same sources.
 * @param {string} folder
 * @param {string} platform
 * @param {string[]} [options]
 * @param {Record<string, string>} [env]
 * @returns {Promise<{ built: boolean, output: string }>}
 */
async function ensureExport(folder, platform, options = [], env = {}) {
  const stamp = path.join(folder, '.sources');
  const sources = sourcesHash();
  if (fs.existsSync(stamp) && fs.readFileSync(stamp, 'utf8') === sources) return { built: false, output: '' };
  // Built elsewhere and then put in its place, so that a page being served never loses its files half-way.
  const fresh = inProject('node_modules', '.cache', `${platform}-${process.pid}`);
  const { code, output } = await run(
    tool('expo'),
    ['export', '-p', platform, ...options, '--output-dir', fresh],
    {
      quiet: true,
      env: { CI: '1', EXPO_NO_TELEMETRY: '1', NODE_ENV: 'production', ...env },
    },
  );
  if (code !== 0) throw new Error(`The app could not be built for ${platform}.\n${output}`);
  fs.writeFileSync(path.join(fresh, '.sources'), sources);
  fs.rmSync(folder, { recursive: true, force: true });
  fs.renameSync(fresh, folder);
  return { built: true, output };
}

export const ensureWebBuild = () => ensureExport(webFolder, 'web');

/** The browser app with the component gallery, which builds for users leave out. */
export const ensureGalleryBuild = () => ensureExport(galleryFolder, 'web', [], { WITH_GALLERY: '1' });

/** The Android bundle as readable JavaScript, before the phone's compiler makes bytecode of it. */
export const ensurePhoneBundle = () => ensureExport(phoneFolder, 'android', ['--no-bytecode', '--no-minify']);

/** Returns the path of that bundle. */
export function phoneBundle() {
  const { fileMetadata } = JSON.parse(fs.readFileSync(path.join(phoneFolder, 'metadata.json'), 'utf8'));
  return path.join(phoneFolder, fileMetadata.android.bundle);
}

const isFree = (port) =>
  new Promise((resolve) => {
    const probe = net.createServer();
    probe.once('error', () => resolve(false));
    probe.listen(port, '127.0.0.1', () => probe.close(() => resolve(true)));
  });

/**
 * The wanted port, or the next free one after it.
 * @param {number} wanted
 * @param {number[]} [taken] given out already, though nothing listens there yet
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

/**
 * Starts the company's and the outside services on the wanted ports or the next free ones, and waits until both answer.
 */
export async function startServices() {
  const companyPort = await freePort(Number(process.env.COMPANY_PORT) || 4100);
  const outsidePort = await freePort(Number(process.env.OUTSIDE_PORT) || 4200, [companyPort]);
  const child = spawn(process.execPath, ['--import', 'tsx', 'server/main.ts'], {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, COMPANY_PORT: String(companyPort), OUTSIDE_PORT: String(outsidePort) },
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
