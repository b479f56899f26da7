/**
 * The phone that the browser build runs on, as far as a browser has no means for it: `globalThis.__device`.
 * A section appears as soon as the module that owns it has been loaded; all work from the console and from tests
 * (`page.evaluate(() => __device.network.set(false))`). What is set here is forgotten on reload; what the phone
 * itself would keep (granted permissions, calendar events, scheduled notifications) is kept.
 *
 * - `permissions`: `answer(kind, 'granted' | 'denied' | 'blocked')` what the next questions get, `set(kind, state)`
 *   the state itself, `asked` the kinds asked for so far. Kinds: camera, location, notifications, calendar, photos,
 *   storage. Without a set answer the browser is asked where it has such a permission, else it is granted.
 * - `biometrics`: `set({ hardware, enrolled })`, `answer('pass' | 'cancel' | 'fail')` instead of the dialog,
 *   `prompts` the texts shown so far.
 * - `location`: `set({ latitude, longitude, accuracy })` in WGS-84, `fail()`, `browser()` back to the browser's own.
 * - `calendar`: `await events()`, `calendars(list)` replaces the phone's calendars, `fail(message)`, `clear()`.
 * - `notifications`: `await scheduled()`, `shown()`, `badge()`, `deliver(id)` now instead of at its time, `tap(id)`,
 *   `await launchBy(id)` makes the next start of the app one by a tap on it.
 * - `linking`: `opened` and `refused` links, `install(scheme)`, `uninstall(scheme)`; at first an app takes tel, sms
 *   and mailto, and none takes a map link. The system settings are recorded as "settings:".
 * - `network`: `set(true | false)`, `browser()` back to the browser's own.
 * - `appState`: `set('active' | 'background' | 'inactive')`, `browser()` back to the page's visibility.
 * - `info`: `set({ brand, model, osRelease, versionName, buildNumber, … })`.
 * - `share`: `shared` files (they are downloaded), `available(false)`. `gallery`: `items`. `clipboard`: `text()`.
 * - `keepAlive`: `state()`, `set({ running, startable, exempt })`.
 * - `appUpdater`: `installed` packages, `fail(message)`.
 * - `webView`: `fail()` the pages shown did not load, `endProcess()` the system ends what draws them.
 * - `keyboard`: `show(height)`, `hide()`.
 * - `sqlite`: `await run(fileName, [{ sql, params }])`, for rows to begin with.
 *
 * Pictures and documents are picked in the browser's own file dialog (`page.waitForEvent('filechooser')`).
 */
declare global {
  // Each section has the shape its own module gives it.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  var __device: Record<string, any>;
}

export function registerDevice(name: string, controls: object): void {
  globalThis.__device ??= {};
  globalThis.__device[name] = controls;
}
