import fs from 'node:fs';
import path from 'node:path';

/**
 * Program names by preference. The first is Chromium without windows, which starts and loads in half the
 * time.
 */
const NAMES = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome'];

/**
 * Returns the browser for the tests: the one in the environment variable `CHROMIUM`, else the first one on
 * PATH.
 * @returns {string | undefined}
 */
export function findChromium() {
  if (process.env.CHROMIUM) return process.env.CHROMIUM;
  const folders = (process.env.PATH ?? '').split(path.delimiter);
  return NAMES.flatMap((name) => folders.map((folder) => path.join(folder, name))).find((file) =>
    fs.existsSync(file),
  );
}
