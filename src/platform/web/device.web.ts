/**
 * `globalThis.__device` controls the phone that the browser app simulates, from the console and from tests
 * (`page.evaluate(() => __device.network.set(false))`). A section exists once the module that owns it has
 * loaded. Its settings are lost on reload. What a phone would store itself is kept: granted permissions,
 * calendar events and scheduled notifications.
 *
 * - `permissions`: `answer(kind, state)` to the next requests, `set(kind, state)`, `asked` kinds so far.
 * - `biometrics`: `set({ hardware, enrolled })`, `answer('pass' | 'cancel' | 'fail')`, `prompts` so far.
 * - `location`: `set({ latitude, longitude, accuracy })` in WGS-84, `fail()`, `browser()`.
 * - `calendar`: `await events()`, `calendars(list)` replaces the phone's calendars, `fail(message)`, `clear()`.
 * - `notifications`: `await scheduled()`, `shown()`, `badge()`, `deliver(id)` at once, `tap(id)`.
 * - `await notifications.launchBy(id)` makes the next start of the app one by a tap on this notification.
 * - `linking`: `opened` and `refused` links, `install(scheme)`, `uninstall(scheme)`.
 * - `network`: `set(true | false)`, `browser()`.
 * - `appState`: `set('active' | 'background' | 'inactive')`, `browser()`.
 * - `info`: `set({ brand, model, osRelease, versionName, buildNumber, … })`.
 * - `share`: `shared` files (they are downloaded), `available(false)`.
 * - `gallery`: `items`. `clipboard`: `text()`. `keyboard`: `show(height)`, `hide()`.
 * - `keepAlive`: `state()`, `set({ running, startable, exempt })`.
 * - `appUpdater`: `installed` packages, `fail(message)`.
 * - `webView`: `fail()` as if the open pages hadn't loaded, `endProcess()` as if the system had ended them.
 * - `sqlite`: `await run(fileName, [{ sql, params }])` inserts the rows to start with.
 *
 * `browser()` returns to the browser's own value.
 *
 * Permission kinds are camera, location, notifications, calendar, photos and storage; states are granted,
 * denied and blocked. Without a set answer, the browser is asked if it has such a permission, else it is
 * granted.
 *
 * At first, apps for tel, sms and mailto links are installed, but no map app. Opening the system settings is
 * recorded as the link "settings:".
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
