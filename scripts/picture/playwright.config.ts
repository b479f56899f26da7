import { defineConfig } from '@playwright/test';

import base from '../../playwright.config';

export default defineConfig({
  ...base,
  testDir: '.',
  testMatch: 'screens.ts',
  globalSetup: '../../e2e/buildApp.ts',
  outputDir: '../../e2e/.results/picture',
});
