import { mergeConfig } from 'vitest/config';

import base from '../vitest.config.mjs';

const config = mergeConfig(base, {});

/** Measurements print their tables themselves and run one after the other, so that none slows another down. */
config.test = {
  ...config.test,
  include: ['bench/**/*.bench.ts'],
  fileParallelism: false,
  testTimeout: 600_000,
};

export default config;
