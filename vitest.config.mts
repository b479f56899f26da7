import path from 'node:path';
import { defineConfig } from 'vitest/config';

process.env.TZ = 'Asia/Shanghai';

/** Logic tests run in Node.js, with `x.node.ts` in place of a platform module `x` where it exists. */
export default defineConfig({
  resolve: {
    alias: { '@': path.resolve('src'), '~server': path.resolve('server') },
    extensions: ['.node.ts', '.ts', '.tsx', '.mjs', '.js', '.json'],
  },
  define: { __DEV__: 'true' },
  test: {
    include: ['src/**/*.test.ts', 'server/**/*.test.ts'],
    env: { TZ: 'Asia/Shanghai' },
    setupFiles: ['./src/platform/node/setup.ts'],
    testTimeout: 60_000,
    // Tests cause many failures on purpose, so the app's log is shown only for a test that fails.
    // `--silent=false` shows all of it.
    silent: 'passed-only',
    // Long enough for a machine that is busy with other tests.
    expect: { poll: { timeout: 10_000 } },
    // A third less work than with processes.
    pool: 'threads',
  },
});
