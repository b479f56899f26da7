import { chromium } from '@playwright/test';
import path from 'node:path';
import { it } from 'vitest';
import { createViteServer } from 'vitest/node';

import { findChromium } from '../scripts/lib/chromium.mjs';
import { type Figure, median, printFigures } from './figures';

/**
 * Measures the offline customer list in Chromium with the browser's own storage. The source files are loaded
 * directly, without the rest of the app.
 */

const RUNS = 3;
const NO_SQLITE = 'export const openDatabaseAsync = null;';

async function servePage() {
  const server = await createViteServer({
    configFile: false,
    cacheDir: 'node_modules/.cache/bench',
    logLevel: 'error',
    appType: 'custom',
    resolve: { alias: { '@': path.resolve('src') }, extensions: ['.web.ts', '.ts', '.js'] },
    // The stores import the package, which only the app's bundler can load; this list doesn't use it.
    plugins: [{ name: 'no-sqlite', load: (id) => (id.includes('/expo-sqlite/') ? NO_SQLITE : null) }],
    optimizeDeps: { noDiscovery: true },
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
  });
  await server.listen();
  return server;
}

it('customers in the browser', async () => {
  const server = await servePage();
  const browser = await chromium.launch({ executablePath: findChromium() });
  const page = await browser.newPage();
  const address = server.resolvedUrls!.local[0]!;
  await page.route(address, (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }));
  const inFreshPage = async <Result>(call: string): Promise<Result> => {
    await page.goto(address);
    // The app's bundler writes the settings in.
    await page.evaluate('globalThis.process = { env: {} }');
    await page.evaluate(`import('/bench/browserPage.ts').then((module) => (globalThis.bench = module))`);
    return page.evaluate<Result>(`bench.${call}`);
  };

  for (const count of [1250, 2500, 5000, 10_000]) {
    await inFreshPage(`fill(${count})`);
    const runs: Record<'floor' | 'first' | 'warm' | 'changed', number>[] = [];
    for (let run = 0; run < RUNS; run++) {
      const floor = await inFreshPage<number>('measureFloor()');
      runs.push({ ...(await inFreshPage<(typeof runs)[number]>('measureList()')), floor });
    }
    const times = (name: keyof (typeof runs)[number]) => runs.map((run) => run[name]);
    const limit = (ms: number) => (count === 5000 ? ms : undefined);
    const figures: Figure[] = [
      { what: 'floor: read, parse, decrypt once', ms: times('floor') },
      { what: 'first read of the list', ms: times('first'), limit: median(times('floor')) * 1.5 },
      { what: 'warm read', ms: times('warm'), limit: limit(20) },
      { what: 'one customer changed', ms: times('changed'), limit: limit(300) },
    ];
    printFigures(`${count} customers in Chromium`, figures);
  }
  await browser.close();
  await server.close();
});
