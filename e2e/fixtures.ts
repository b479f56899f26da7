import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';

import { expect, type Locator, type Page, test as base } from '@playwright/test';

import { serveWebBuild } from '../scripts/lib/webServer.mjs';
import { limitRequestRate, PAGE_SETTINGS } from '../server/outside/mapPlatform';
import { startCompany, startOutside, type TestCompany } from '../server/testing';
import { type AppState, pdf, picture, storedFor } from './stage';

const RESULTS = path.join(__dirname, '.results');

interface Fixtures {
  /** The folder of the build that is served. */
  build: string;
  /** The backend with demo data. Tests control its clock and can simulate errors. */
  company: TestCompany;
  /** Simulated external services: maps, registries, language models. */
  outside: Awaited<ReturnType<typeof startOutside>>;
  /** Opens the app as if it had been used before. */
  openApp(state?: AppState): Promise<void>;
  /** Keeps a picture of the screen in `e2e/.results/`. */
  shot(name: string): Promise<void>;
}

/** Does the same as the fixture `openApp`, for the page of another phone. */
export async function openAppIn(page: Page, company: TestCompany, state: AppState = {}) {
  await page.goto('/nowhere');
  await page.waitForFunction(() => globalThis.__device?.session);
  await page.evaluate((values) => globalThis.__device.session.store(values), storedFor(company, state));
  await page.goto(state.at ?? '/');
}

export const test = base.extend<Fixtures>({
  build: [path.resolve('dist'), { option: true }],

  company: async ({}, provide) => {
    const company = await startCompany({ env: PAGE_SETTINGS });
    // Without this, every start would show the lock screen. The tests of the lock turn it on.
    company.setSetting('app_lock_enabled', false);
    await provide(company);
    await company.stop();
  },

  outside: async ({}, provide) => {
    const outside = await startOutside(0, limitRequestRate());
    await provide(outside);
    await outside.stop();
  },

  baseURL: async ({ build, company, outside }, provide) => {
    const server = await serveWebBuild({
      folder: build,
      port: 0,
      addresses: { apiBase: company.url, outsideBase: outside.url },
    });
    await provide(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
    server.closeAllConnections();
    server.close();
  },

  /** An error that nobody caught fails the test, whatever the screen looked like. */
  page: async ({ page }, provide) => {
    const errors: Error[] = [];
    page.on('pageerror', (error) => errors.push(error));
    await provide(page);
    if (errors.length > 0) throw errors[0];
  },

  openApp: async ({ page, company }, provide) => {
    await provide((state) => openAppIn(page, company, state));
  },

  shot: async ({ page }, provide) => {
    mkdirSync(RESULTS, { recursive: true });
    await provide(async (name) => void (await page.screenshot({ path: path.join(RESULTS, `${name}.png`) })));
  },
});

export { expect, pdf, picture };

/** Presses a button: of several with this name the last, which lies on top. */
export const press = (page: Page, name: string | RegExp) =>
  page
    .getByRole('button', { name, exact: typeof name === 'string' })
    .last()
    .tap();

type Point = { x: number; y: number };

const REST_MS = 150;

/** Puts a finger on the screen, for gestures other than taps. */
export async function touchDown(page: Page, from: Point) {
  const screen = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...touchPoints: Point[]) =>
    screen.send('Input.dispatchTouchEvent', { type, touchPoints });
  let at = from;
  await send('touchStart', at);
  return {
    async moveTo(to: Point, steps = 5) {
      for (let left = steps; left > 0; left--) {
        at = { x: at.x + (to.x - at.x) / left, y: at.y + (to.y - at.y) / left };
        await send('touchMove', at);
      }
    },
    async lift() {
      // Rests before lifting, since after a fling the next tap would only stop the scrolling.
      await page.waitForTimeout(REST_MS);
      await send('touchEnd');
      await screen.detach();
    },
    /** Cancels the touch, as if it had never happened. */
    async takeBack() {
      await send('touchCancel');
      await screen.detach();
    },
  };
}

/** Checks the next touch, and hides it from the app if it misses the view. */
const heedTouch = (view: Element) => {
  const heed = (event: TouchEvent) => {
    const isMet = view.contains(event.target as Node);
    if (!isMet) event.stopImmediatePropagation();
    Object.assign(window, { isMet });
  };
  window.addEventListener('touchstart', heed, { capture: true, once: true });
};

/**
 * Puts a finger near the upper left corner of a view, away from a card's own buttons. Tries again if the view
 * has moved in the meantime, as cards of a list do while data is loading.
 */
async function touchView(view: Locator) {
  const position = { x: 16, y: 16 };
  for (;;) {
    await view.hover({ position });
    await view.evaluate(heedTouch);
    const { x, y } = (await view.boundingBox())!;
    const from = { x: x + position.x, y: y + position.y };
    const finger = await touchDown(view.page(), from);
    if (await view.page().evaluate('isMet')) return { finger, from };
    await finger.takeBack();
  }
}

const LONG_PRESS_MS = 700;

export async function pressLong(view: Locator) {
  const page = view.page();
  const { finger } = await touchView(view);
  // Uses the page's timers, since a busy machine delays them as much as the app's long-press timer.
  await page.evaluate((time) => new Promise((resolve) => setTimeout(resolve, time)), LONG_PRESS_MS);
  await finger.lift();
}

/** Drags a view by this distance to the right and down. */
export async function drag(view: Locator, by: Partial<Point>) {
  const { finger, from } = await touchView(view);
  await finger.moveTo({ x: from.x + (by.x ?? 0), y: from.y + (by.y ?? 0) });
  await finger.lift();
}

/** Waits for a message with this text and closes it. */
export async function expectMessage(page: Page, text: string) {
  await expect(page.getByRole('dialog').last()).toContainText(text);
  await press(page, '确定');
  // Found by its attribute, since a closing dialog no longer has an accessible role but still receives touches.
  await expect(page.locator('[role="dialog"]').filter({ hasText: text })).toHaveCount(0);
}

/** Presses a button that opens the file picker, and selects these files. */
export async function pickFiles(
  page: Page,
  button: string | Locator,
  ...files: ReturnType<typeof picture>[]
) {
  const chooser = page.waitForEvent('filechooser');
  await (typeof button === 'string' ? press(page, button) : button.tap());
  await (await chooser).setFiles(files);
}

export const field = (page: Page, label: string) => page.getByLabel(label, { exact: true });

/** Chooses a value in a dropdown, which is found by the beginning of what it shows. */
export async function choose(page: Page, label: string, value: string) {
  await press(page, new RegExp(`^${label}`));
  await page.getByRole('radio', { name: value, exact: true }).tap();
}

/** Fills in the required fields of a customer. */
export async function fillInCustomer(page: Page, name: string) {
  await field(page, '门头对外名称').fill(name);
  await choose(page, '经营类型', '酒店');
  await field(page, '详细地址').fill('喀什地区疏勒县人民东路12号');
  await choose(page, '拜访类型', '实地拜访');
  await field(page, '月预估用电量（万度）').fill('12.5');
  await press(page, '后天');
  await press(page, '领导不在，改天再过来');
}
