/** The builds of the app that are served or tested. Each is made again only if the sources have changed. */
import { createHash } from 'node:crypto';
import fs from 'node:fs';
import path from 'node:path';

import { inProject, root, run, tool } from './project.mjs';

export const webFolder = inProject('dist');
export const galleryFolder = inProject('node_modules', '.cache', 'gallery');
const phoneFolder = inProject('node_modules', '.cache', 'phone');

/** The sources of all builds. */
const SOURCE_FOLDERS = ['src', 'assets', 'config', 'public'];
const SOURCE_FILES = [
  'app.config.ts',
  'babel.config.js',
  'metro.config.js',
  'package-lock.json',
  'tsconfig.json',
];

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
  // The app is built elsewhere and then moved, so that a page being served never loses its files half-way.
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

/** Builds the browser app with the component gallery, which the builds for users leave out. */
export const ensureGalleryBuild = () => ensureExport(galleryFolder, 'web', [], { WITH_GALLERY: '1' });

/** Builds the Android bundle as readable JavaScript instead of bytecode. */
export const ensurePhoneBundle = () => ensureExport(phoneFolder, 'android', ['--no-bytecode', '--no-minify']);

/** Returns the path of the Android bundle. */
export function phoneBundle() {
  const { fileMetadata } = JSON.parse(fs.readFileSync(path.join(phoneFolder, 'metadata.json'), 'utf8'));
  return path.join(phoneFolder, fileMetadata.android.bundle);
}
