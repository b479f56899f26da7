import path from 'node:path';

import { createCompany } from './company';
import { seedRegistry } from './company/seed/registry';
import { createOutside } from './outside';
import { limitRequestRate, PAGE_SETTINGS } from './outside/mapPlatform';

/**
 * The services the app talks to, for development and demonstration: `npx tsx server/main.ts`. Data stay in
 * `.data` between starts; delete the folder to begin anew.
 */
const folder = path.resolve('.data');

async function main(): Promise<void> {
  const company = createCompany({
    databaseFile: path.join(folder, 'company.sqlite'),
    uploadFolder: path.join(folder, 'uploads'),
    seed: true,
    env: { ...PAGE_SETTINGS, ...process.env },
  });
  seedRegistry(company);
  const outside = createOutside(limitRequestRate());
  const stop = () => void Promise.all([company.stop(), outside.stop()]).then(() => process.exit(0));
  process.once('SIGTERM', stop);
  process.once('SIGINT', stop);

  console.log(`company ready: ${(await company.start(Number(process.env.COMPANY_PORT || 4100))).url}`);
  console.log(`outside ready: ${(await outside.start(Number(process.env.OUTSIDE_PORT || 4200))).url}`);
}

main().catch((error: unknown) => {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
});
