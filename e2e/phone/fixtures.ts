import { test as base } from 'vitest';

import { PAGE_SETTINGS } from '../../server/outside/mapPlatform';
import { startCompany, startOutside, type TestCompany } from '../../server/testing';
import { type AppState, storedFor } from '../stage';
import { Driver } from './Driver';
import { Clock } from './engine/Clock';
import { Engine } from './engine/Engine';
import { type NativeSide, nativeSide } from './native';

export { expect } from 'vitest';
export { pdf, picture } from '../stage';

export type Phone = Driver & NativeSide;

interface Fixtures {
  /** The backend with demo data. Its clock follows the phone's. */
  company: TestCompany;
  /** Simulated external services: maps, registries, language models. */
  outside: Awaited<ReturnType<typeof startOutside>>;
  /** A new phone, on which the app has not been started yet. */
  phone: Phone;
  /** Starts the app as if it had been used before. */
  openApp(state?: AppState): Promise<void>;
}

export const test = base.extend<Fixtures>({
  company: async ({}, provide) => {
    const company = await startCompany({ now: new Date().toISOString(), env: PAGE_SETTINGS });
    // Without this, every start would show the lock screen.
    company.setSetting('app_lock_enabled', false);
    await provide(company);
    await company.stop();
  },

  outside: async ({}, provide) => {
    const outside = await startOutside();
    await provide(outside);
    await outside.stop();
  },

  phone: async ({ company, outside }, provide) => {
    const engine = new Engine(new Clock(company.clock.now(), company.clock.advance));
    const native = nativeSide(engine);
    const __addresses = { apiBase: company.url, outsideBase: outside.url };
    const phone = Object.assign(new Driver(engine, native.alerts, { __addresses }), native);
    const fail = (error: unknown) => engine.fail(error);
    process.on('unhandledRejection', fail).on('uncaughtException', fail);
    await provide(phone);
    try {
      await phone.wait(0);
    } finally {
      await phone.stop();
      process.off('unhandledRejection', fail).off('uncaughtException', fail);
    }
  },

  openApp: async ({ phone, company }, provide) => {
    await provide(async (state = {}) => {
      const { entries, secrets } = storedFor(company, state);
      for (const [key, value] of Object.entries(entries)) phone.entries.set(key, value);
      for (const [key, value] of Object.entries(secrets)) phone.secrets.set(key, value);
      await phone.start();
      if (state.at) await phone.open(state.at);
    });
  },
});
