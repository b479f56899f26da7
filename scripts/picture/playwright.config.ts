import { defineConfig } from '@playwright/test';

import roads from '../../playwright.config';

export default defineConfig({
  ...roads,
  testDir: '.',
  testMatch: 'screens.ts',
  globalSetup: '../../e2e/buildApp.ts',
  outputDir: '../../e2e/.results/picture',
});
