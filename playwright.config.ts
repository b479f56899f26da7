import { defineConfig } from '@playwright/test';

import { findChromium } from './scripts/lib/chromium.mjs';

/** Tests, pages and services use the same time zone. */
process.env.TZ = 'Asia/Shanghai';

export default defineConfig({
  testDir: 'e2e',
  globalSetup: './e2e/buildApp.ts',
  outputDir: 'e2e/.results/failures',
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  reporter: [['list']],
  timeout: 120_000,
  // On a busy machine the page may be slower than the test. Tests that pass only the second time are reported.
  retries: 1,
  expect: { timeout: 15_000 },
  use: {
    viewport: { width: 412, height: 915 },
    hasTouch: true,
    locale: 'zh-CN',
    timezoneId: 'Asia/Shanghai',
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath: findChromium(),
      args: [
        '--disable-gpu',
        '--disable-quic',
        '--disable-background-networking',
        '--disable-component-update',
        '--disable-sync',
        '--use-fake-device-for-media-stream',
        '--use-fake-ui-for-media-stream',
      ],
    },
  },
});
