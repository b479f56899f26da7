import path from 'node:path';
import { defineConfig } from 'vitest/config';

process.env.TZ = 'Asia/Shanghai';

/** Logic runs in Node.js: a platform module `x` is taken from `x.node.ts` where there is one. */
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
    // What the app logs of failures that a test has made says something only where that test fails.
    // `--silent=false` shows it all.
    silent: 'passed-only',
    // Also on a machine that is busy with other tests.
    expect: { poll: { timeout: 10_000 } },
    // A third less work than with processes.
    pool: 'threads',
  },
});
