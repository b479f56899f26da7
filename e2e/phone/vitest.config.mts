import path from 'node:path';
import { defineConfig } from 'vitest/config';

process.env.TZ = 'Asia/Shanghai';

export default defineConfig({
  resolve: { alias: { '@': path.resolve('src') } },
  test: {
    include: ['e2e/phone/tests/*.phone.ts'],
    globalSetup: 'e2e/phone/buildBundle.ts',
    // Only stops a test that hangs, since waiting happens on the phone's simulated clock.
    testTimeout: 180_000,
    hookTimeout: 60_000,
    maxWorkers: 2,
  },
});
