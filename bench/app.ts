import fs from 'node:fs';
import type { AddressInfo } from 'node:net';
import { setTimeout as delay } from 'node:timers/promises';

import { type Browser, type CDPSession, chromium, type Page } from '@playwright/test';
import { expect, onTestFinished } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';

import { ensureWebBuild, webFolder } from '../scripts/lib/builds.mjs';
import { findChromium } from '../scripts/lib/chromium.mjs';
import { serveWebBuild } from '../scripts/lib/webServer.mjs';
import { runs } from './figures';

/** How many times slower the simulated phone's processor is than this machine's. */
export const SLOWER = 4;
/** Pause between two measurements, so that work started by the first one can finish. */
const REST_MS = 1000;

/** For `until`: measures from the SQLite worker's last response, if reading a table is the last step. */
export const FROM_LAST_READ = 'answeredAt';

/** Node.js keeps encrypting with the key of the first test, so the phones of later tests need it, too. */
const FIELD_KEY = 'pii_key_v1';
let fieldKey = {};

/** Runs in the page. Records the time of the SQLite worker's last response. */
const noteAnswers = () => {
  const Plain = Worker;
  globalThis.Worker = class extends Plain {
    constructor(...given: ConstructorParameters<typeof Plain>) {
      super(...given);
      this.addEventListener('message', () => Object.assign(globalThis, { answeredAt: performance.now() }));
    }
  };
};

/** Stores the same entries as the offline sign-in. Call it before filling the stores in Node.js. */
export async function signInOffline(): Promise<void> {
  await setAppMode('offline');
  const entries = {
    isOfflineMode: 'true',
    isLoggedIn: 'true',
    userPhone: '13800138000',
    offline_username: '王磊',
  };
  for (const [key, value] of Object.entries(entries)) storedEntries.set(key, value);
}

/**
 * Opens the built app in Chromium for one measurement, on a phone with the entries and secrets that the stores
 * hold in Node.js at this moment:
 *
 *     await signInOffline();
 *     await saveLocalCustomers(customers(5000));
 *     const app = await openApp();
 *     await app.start('/stats', tab);
 *     const ms = await app.until(`document.querySelector('[role=article]')`, () => tab.tap());
 *
 * `WEB_BUILD` names another build than that of the project. `onDisk` is for files of hundreds of megabytes, which
 * a private window keeps in memory and can't read back.
 */
export async function openApp(
  addresses: { apiBase?: string; outsideBase?: string } = {},
  { onDisk = false } = {},
) {
  if (!process.env.WEB_BUILD) await ensureWebBuild();
  const server = await serveWebBuild({ folder: process.env.WEB_BUILD ?? webFolder, port: 0, addresses });
  const launching = {
    executablePath: findChromium(),
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  };
  const screen = {
    baseURL: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    viewport: { width: 412, height: 915 },
    hasTouch: true,
    // In the middle of the area that contains the test records.
    geolocation: { latitude: 39.47, longitude: 75.989 },
    permissions: ['geolocation'],
  };
  // An empty name makes a profile that is removed with the browser.
  const browser = await (onDisk
    ? chromium.launchPersistentContext('', { ...launching, ...screen })
    : chromium.launch(launching));
  onTestFinished(async () => {
    await browser.close();
    server.close();
  });
  const page = await (onDisk ? browser.newPage() : (browser as Browser).newPage(screen));
  if (secureEntries.has(FIELD_KEY)) fieldKey = { [FIELD_KEY]: secureEntries.get(FIELD_KEY)! };
  await page.addInitScript(noteAnswers);
  await page.goto('/nowhere');
  await page.waitForFunction(() => globalThis.__device?.session);
  await page.evaluate((stored) => globalThis.__device.session.store(stored), {
    entries: {
      agreed_offline: 'true',
      agreed_network: 'true',
      camera_auto_open: 'false',
      ...Object.fromEntries(storedEntries),
    },
    secrets: { ...fieldKey, ...Object.fromEntries(secureEntries) },
  });

  const devtools = await page.context().newCDPSession(page);
  const slowDown = (rate = SLOWER) => devtools.send('Emulation.setCPUThrottlingRate', { rate });
  const rest = () => page.waitForTimeout(REST_MS);

  return {
    page,
    devtools,
    slowDown,
    rest,
    fillTable: (file: string, table: string, rows: readonly object[]) => fillTable(page, file, table, rows),

    /** Restarts the app at full speed, waits until the screen is ready, and then slows the processor down. */
    async start(path: string, ready: { waitFor(): Promise<void> }): Promise<void> {
      await slowDown(1);
      await page.goto(path);
      await ready.waitFor();
      await rest();
      await slowDown();
    },

    async until(shown: string, press: () => Promise<unknown>, from?: string): Promise<number> {
      const took = await profiled(devtools, shown, () => until(page, shown, press, from));
      await rest();
      return took;
    },

    longestTask: (work: () => Promise<unknown>) => profiled(devtools, 'tasks', () => longestTask(page, work)),

    /** Flings the list down and back a few times, and fails if it has not moved. */
    longestTaskWhileScrolling: () =>
      runs(() =>
        profiled(devtools, 'scrolling', () => longestTask(page, () => flingDownAndBack(page, devtools))),
      ),
  };
}

export type App = Awaited<ReturnType<typeof openApp>>;

let profiles = 0;

/** Saves a CPU profile of each measurement to the folder in `PROFILES`, if set, for Chromium's DevTools. */
async function profiled(devtools: CDPSession, what: string, measure: () => Promise<number>): Promise<number> {
  const folder = process.env.PROFILES;
  if (!folder) return measure();
  await devtools.send('Profiler.enable');
  await devtools.send('Profiler.start');
  const ms = await measure();
  const { profile } = await devtools.send('Profiler.stop');
  const name = `${String(++profiles).padStart(3, '0')}-${Math.round(ms)}ms-${what.replace(/\P{L}+/gu, '-').slice(-40)}`;
  fs.mkdirSync(folder, { recursive: true });
  fs.writeFileSync(`${folder}/${name}.cpuprofile`, JSON.stringify(profile));
  return ms;
}

/** Inserts rows. If the table doesn't exist yet, it gets the first row's fields as text columns. */
async function fillTable(page: Page, file: string, table: string, rows: readonly object[]): Promise<void> {
  const names = Object.keys(rows[0] ?? {});
  const columns = names.map((name) => `${name} TEXT${name === 'id' ? ' PRIMARY KEY' : ''}`);
  const values = names.map((name) => `value ->> '${name}'`);
  const statements = [
    { sql: `CREATE TABLE IF NOT EXISTS ${table} (${columns.join(', ')})` },
    {
      sql: `INSERT INTO ${table} (${names.join(', ')}) SELECT ${values.join(', ')} FROM json_each(?)`,
      params: [JSON.stringify(rows)],
    },
  ];
  await page.evaluate((given) => globalThis.__device.sqlite.run(given.file, given.statements), {
    file,
    statements,
  });
}

/**
 * Returns the milliseconds from a press until the page has drawn the first frame in which `shown`, an
 * expression over the document, is true.
 */
async function until(
  page: Page,
  shown: string,
  press: () => Promise<unknown>,
  from = 'seen.pressedAt',
): Promise<number> {
  await page.evaluate((expression) => {
    const isShown = new Function(`return ${expression}`) as () => boolean;
    const seen = { pressedAt: 0, shownAt: 0 };
    for (const type of ['pointerdown', 'keydown']) {
      addEventListener(type, () => (seen.pressedAt ||= performance.now()), { capture: true, once: true });
    }
    // A timer would have to wait for the rows that the app keeps rendering off-screen.
    const afterFrame = new Function('note', `scheduler.postTask(note, { priority: 'user-blocking' })`);
    const drawn = new Promise((resolve, reject) => {
      setTimeout(
        () => reject(new Error(`Not shown: ${expression}\n${document.body.innerText.slice(-500)}`)),
        60_000,
      );
      const look = () => {
        if (seen.pressedAt && isShown()) afterFrame(() => resolve((seen.shownAt = performance.now())));
        else requestAnimationFrame(look);
      };
      requestAnimationFrame(look);
    });
    Object.assign(globalThis, { seen, drawn });
  }, shown);
  await press();
  // `waitForFunction` would make the slowed-down page compile a large script during the measurement.
  await page.evaluate('drawn');
  return page.evaluate<number>(`seen.shownAt - ${from}`);
}

const FLINGS = 3;
const FRAME_MS = 16;
/** Position of the finger in each frame of a quick swipe, at 3,000 points per second. */
const DOWNWARDS = Array.from({ length: 8 }, (_, frame) => 350 + frame * 48);

async function flingDownAndBack(page: Page, devtools: CDPSession): Promise<void> {
  await page.evaluate(`
    globalThis.furthest = 0;
    addEventListener('scroll', () => (globalThis.isMoving = true), true);
    addEventListener('scrollend', ({ target }) => {
      globalThis.isMoving = false;
      furthest = Math.max(furthest, target.scrollTop);
    }, true);
  `);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...ys: number[]) =>
    devtools.send('Input.dispatchTouchEvent', { type, touchPoints: ys.map((y) => ({ x: 200, y })) });
  for (const [first, ...stroke] of [[...DOWNWARDS].reverse(), DOWNWARDS]) {
    for (let fling = 0; fling < FLINGS; fling++) {
      await touch('touchStart', first!);
      // A finger doesn't wait for the page to answer.
      const moves = [];
      for (const y of stroke) {
        await delay(FRAME_MS);
        moves.push(touch('touchMove', y));
      }
      await Promise.all([...moves, touch('touchEnd')]);
      do await delay(10 * FRAME_MS);
      while (await page.evaluate('globalThis.isMoving'));
    }
  }
  expect(await page.evaluate('furthest'), 'how far the list has moved').toBeGreaterThan(2000);
}

/** Returns the duration of the longest task, or 0 below 50 ms, which the browser doesn't report. */
async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  await page.evaluate(() => {
    const tasks: number[] = [0];
    Object.assign(globalThis, { tasks });
    new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({
      entryTypes: ['longtask'],
    });
  });
  await work();
  return page.evaluate<number>('Math.max(...tasks)');
}
