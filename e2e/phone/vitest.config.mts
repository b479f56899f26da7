import path from 'node:path';
import { defineConfig } from 'vitest/config';

process.env.TZ = 'Asia/Shanghai';

export default defineConfig({
  resolve: { alias: { '@': path.resolve('src') } },
  test: {
    include: ['e2e/phone/roads/*.phone.ts'],
    globalSetup: 'e2e/phone/buildBundle.ts',
    // The roads wait on the phone's own clock; this only ends one that hangs.
    testTimeout: 180_000,
    hookTimeout: 60_000,
    maxWorkers: 2,
  },
});
