/** `npm run dev`: the services and the app with live reload in the browser. */
import { spawn } from 'node:child_process';

import { ensurePackages, freePort, liveTogether, root, startServices, tool } from './lib/project.mjs';

await ensurePackages();
const { child, addresses } = await startServices();
const expo = spawn(
  tool('expo'),
  ['start', '--web', '--port', String(await freePort(Number(process.env.PORT) || 8081))],
  {
    cwd: root,
    stdio: 'inherit',
    env: {
      ...process.env,
      EXPO_PUBLIC_API_BASE: addresses.apiBase,
      EXPO_PUBLIC_OUTSIDE_BASE: addresses.outsideBase,
    },
  },
);
liveTogether([child, expo]);
