/** `npm run bench -- [name…]`: runs the measurements of `bench/` whose file name holds one of the names. */
import { ensurePackages, run, tool } from './lib/project.mjs';

await ensurePackages();
const { code } = await run(tool('vitest'), [
  'run',
  '--config',
  'bench/vitest.config.mts',
  ...process.argv.slice(2),
]);
process.exit(code);
