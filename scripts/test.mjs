/** `npm test`: types, lint, format, unit tests, both bundles, the Android manifest, and end-to-end tests. */
import fs from 'node:fs';

import { ensureWebBuild } from './lib/builds.mjs';
import { findChromium } from './lib/chromium.mjs';
import { checkPhoneCompiler } from './lib/phoneCompiler.mjs';
import { ensurePackages, inProject, run, tool } from './lib/project.mjs';

const reports = inProject('node_modules', '.cache', 'tests');
const startedAt = Date.now();
const failedSteps = [];
const count = { passed: 0, failed: 0 };

const seconds = (since) => `${((Date.now() - since) / 1000).toFixed(1)} s`;

/** Runs one step and says how long it took; what it printed is shown when it failed. */
async function step(name, work) {
  const since = Date.now();
  try {
    const { code = 0, output = '' } = (await work()) ?? {};
    if (code !== 0) throw new Error(output);
    console.log(`ok      ${name}  ${seconds(since)}`);
    return true;
  } catch (error) {
    failedSteps.push(name);
    console.log(`FAILED  ${name}  ${seconds(since)}\n${error instanceof Error ? error.message : error}`);
    return false;
  }
}

const quietly = (name, args, env) => run(tool(name), args, { quiet: true, env: { NO_COLOR: '1', ...env } });

/** Reads the number of tests from a runner's report. Without a report, the run counts as one failure. */
async function counted(runner, report, read) {
  const file = `${reports}/${report}`;
  fs.rmSync(file, { force: true });
  const result = await runner(file);
  const { passed, failed } = fs.existsSync(file)
    ? read(JSON.parse(fs.readFileSync(file, 'utf8')))
    : { passed: 0, failed: 0 };
  count.passed += passed;
  count.failed += result.code === 0 ? failed : Math.max(failed, 1);
  return result;
}

const vitest = (report, ...options) =>
  counted(
    (file) =>
      quietly('vitest', [
        'run',
        ...options,
        '--reporter=default',
        '--reporter=json',
        `--outputFile.json=${file}`,
      ]),
    report,
    ({ numPassedTests, numFailedTests }) => ({ passed: numPassedTests, failed: numFailedTests }),
  );

const unitTests = () => vitest('vitest.json');
const phoneTests = () => vitest('phone.json', '--config=e2e/phone/vitest.config.mts');

async function browserTests() {
  const result = await counted(
    (file) => quietly('playwright', ['test', '--reporter=line,json'], { PLAYWRIGHT_JSON_OUTPUT_FILE: file }),
    'playwright.json',
    ({ stats }) => ({ passed: stats.expected + stats.flaky, failed: stats.unexpected }),
  );
  const [flaky] = /^ +\d+ flaky\n(.+\n)*?(?= +\d+ )/m.exec(result.output) ?? [];
  if (flaky) console.log(`Passed only when tried again:\n${flaky}`);
  return result;
}

/** Imports the check only now, because it needs a package that may be missing when this script starts. */
async function phoneLoops() {
  const { checkPhoneLoops } = await import('./lib/phoneLoops.mjs');
  return checkPhoneLoops();
}

/** Installs Chromium and Chinese fonts if run as root with apt-get; else says that Chromium is missing. */
async function ensureChromium() {
  if (findChromium()) return;
  if (process.getuid?.() === 0 && fs.existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium…');
    const env = { DEBIAN_FRONTEND: 'noninteractive' };
    await run('apt-get', ['update'], { quiet: true, env });
    const packages = ['chromium-headless-shell', 'fonts-noto-cjk'];
    const { output } = await run('apt-get', ['install', '-y', '--no-install-recommends', ...packages], {
      quiet: true,
      env,
    });
    if (findChromium()) return;
    console.log(output);
  }
  throw new Error(
    'The browser tests need Chromium: install it, or name its program in the setting CHROMIUM.',
  );
}

const browser = step('browser', ensureChromium);
if (!(await step('packages', ensurePackages))) process.exit(1);
fs.mkdirSync(reports, { recursive: true });
await step('phone compiler', checkPhoneCompiler);

// Three sequences run in parallel. More would only slow each other down, and the tests with time limits.
const webBuild = step('browser app', ensureWebBuild);
const logic = step('unit tests', unitTests);
await Promise.all([
  step('types', () => run('npm', ['run', '--silent', 'types'], { quiet: true }))
    .then(() => step('lint', () => run('npm', ['run', '--silent', 'lint'], { quiet: true })))
    .then(() => step('format', () => quietly('prettier', ['--check', '.'])))
    .then(() => step('Android manifest', () => quietly('tsx', ['scripts/checkManifest.ts']))),
  webBuild
    .then(() =>
      step('Android bundle', () =>
        quietly('expo', ['export', '-p', 'android', '--output-dir', `${reports}/android`], { CI: '1' }),
      ),
    )
    .then(() => step('phone loops', phoneLoops))
    .then(() => step('phone tests', phoneTests)),
  Promise.all([webBuild, browser, logic]).then(async ([isBuilt, hasBrowser]) => {
    if (isBuilt && hasBrowser) await step('browser tests', browserTests);
    else count.failed += 1;
  }),
]);

console.log(
  `\n${failedSteps.length > 0 ? `Failed: ${failedSteps.join(', ')}. ` : ''}${seconds(startedAt)} in all.`,
);
console.log(`${count.passed} passed, ${count.failed} failed`);
process.exit(failedSteps.length > 0 ? 1 : 0);
