/**
 * Paths, programs and packages of the project. Uses only Node.js's own modules: it runs before any
 * installation.
 */
import { spawn } from 'node:child_process';
import fs from 'node:fs';
import path from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = path.resolve(path.dirname(fileURLToPath(import.meta.url)), '../..');
export const inProject = (...parts) => path.join(root, ...parts);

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
