/**
 * `npm start`: installs and builds what has changed, then serves the browser app and the services it talks
 * to.
 */
import { ensureWebBuild, webFolder } from './lib/builds.mjs';
import { ensurePackages } from './lib/project.mjs';
import { freePort, liveTogether, startServices } from './lib/services.mjs';
import { serveWebBuild } from './lib/webServer.mjs';

try {
  await ensurePackages();
  console.log('Preparing the browser app…');
  const [, services] = await Promise.all([ensureWebBuild(), startServices()]);
  const wanted = Number(process.env.PORT) || 8080;
  const port = await freePort(wanted);
  const server = await serveWebBuild({ folder: webFolder, port, addresses: services.addresses });
  liveTogether([services.child], () => server.close());

  if (port !== wanted) console.log(`\nPort ${wanted} is taken; this time it is ${port}.`);
  console.log(`
Kelvane runs at  http://localhost:${port}     (Ctrl+C ends it; data stays in .data/)

Network edition (网络版), password ${process.env.SEED_PASSWORD || 'Dianli2026x'}
  13900000005  王磊    salesperson with customers, visits and leads
  13900000003  马志强  team owner: members, groups, requests
  13900000002  林晓燕  administrator: users and teams
  13900000001  周建国  super administrator: settings, all users
  13900000006  李娜    sees her own and shared records, may neither export nor delete
  13900000011  –       has to give a real name first
  13900000012  何平    has to change the password; the first one works only once
Offline edition (离线版): any phone number of your own, no password.

README.md tells what to try with them.
`);
} catch (error) {
  console.error(error instanceof Error ? error.message : error);
  process.exit(1);
}
