import { mkdirSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import path from 'node:path';

import { test as base, type Page } from '@playwright/test';

import { serveWebBuild } from '../scripts/lib/webServer.mjs';
import { findUser, nameOf } from '../server/company/users';
import { startCompany, startOutside, type TestCompany } from '../server/testing';

const RESULTS = path.join(__dirname, '.results');

interface AppState {
  /** Which edition is chosen; the network edition unless given. */
  edition?: 'network' | 'offline';
  /** Whether its agreement was accepted; yes unless given. */
  agreed?: boolean;
  /** Phone number of who is signed in: a seeded account, or any number in the offline edition. */
  signedInAs?: string;
  /** Further key-value entries. */
  entries?: Record<string, string>;
  /** The path to open; the start of the app unless given. */
  at?: string;
}

interface Fixtures {
  /** The backend that the app talks to: seeded, its clock and its failures in the test's hands. */
  company: TestCompany;
  /** The services of others: maps, registries, language models. */
  outside: Awaited<ReturnType<typeof startOutside>>;
  /** Opens the app as if it had been used before. */
  openApp(state?: AppState): Promise<void>;
  /** Keeps a picture of the screen in `e2e/.results/`. */
  shot(name: string): Promise<void>;
}

/** What the sign-in of either edition leaves on the phone. */
function signedIn(company: TestCompany, edition: 'network' | 'offline', phone: string) {
  if (edition === 'offline') {
    return {
      entries: { isLoggedIn: 'true', userPhone: phone, userRole: 'user', offline_username: '王磊' },
      secrets: {},
    };
  }
  const user = findUser(company, phone);
  if (!user) throw new Error(`no account ${phone}`);
  const { token, refreshToken, sessionExpiresAt } = company.signIn(phone);
  const membership = {
    team_id: user.teamId,
    group_id: user.groupId,
    team_name: user.teamName,
    group_name: user.groupName,
  };
  const names = { display_name: user.displayName, real_name: user.realName };
  return {
    entries: {
      userPhone: phone,
      userRole: user.role,
      offline_username: nameOf(user),
      currentUser: JSON.stringify({ id: phone, phone, role: user.role, ...names, ...membership }),
      net_session_expires_at: sessionExpiresAt,
      ...(user.mustChangePassword ? { force_change_password: '1' } : {}),
    },
    secrets: {
      net_access_token: token,
      net_refresh_token: refreshToken,
      net_user_info: JSON.stringify({
        id: phone,
        phone,
        nickname: nameOf(user),
        role: user.role,
        realName: user.realName,
        can_export: user.canExport,
        can_delete: user.canDelete,
        view_scope: user.viewScope,
        ...membership,
      }),
    },
  };
}

async function storeOnPhone(page: Page, stored: { entries: object; secrets: object }) {
  await page.waitForFunction(() => globalThis.__device?.session);
  await page.evaluate((values) => globalThis.__device.session.store(values), stored);
}

export const test = base.extend<Fixtures>({
  company: async ({}, provide) => {
    const company = await startCompany();
    // Else every start begins behind the lock; its own tests switch it on.
    company.setSetting('app_lock_enabled', false);
    await provide(company);
    await company.stop();
  },

  outside: async ({}, provide) => {
    const outside = await startOutside();
    await provide(outside);
    await outside.stop();
  },

  baseURL: async ({ company, outside }, provide) => {
    const server = await serveWebBuild({
      folder: path.resolve('dist'),
      port: 0,
      addresses: { apiBase: company.url, outsideBase: outside.url },
    });
    await provide(`http://127.0.0.1:${(server.address() as AddressInfo).port}`);
    server.closeAllConnections();
    server.close();
  },

  /** An error that nobody caught fails the test, whatever the screen looked like. */
  page: async ({ page }, provide) => {
    const errors: Error[] = [];
    page.on('pageerror', (error) => errors.push(error));
    await provide(page);
    if (errors.length > 0) throw errors[0];
  },

  openApp: async ({ page, company }, provide) => {
    await provide(async ({ edition = 'network', agreed = true, signedInAs, entries = {}, at = '/' } = {}) => {
      const session = signedInAs ? signedIn(company, edition, signedInAs) : { entries: {}, secrets: {} };
      await page.goto('/nowhere');
      await storeOnPhone(page, {
        entries: {
          app_mode: edition,
          isOfflineMode: String(edition === 'offline'),
          ...(agreed ? { [`agreed_${edition}`]: 'true' } : {}),
          // Else the camera comes up by itself a moment after the start.
          camera_auto_open: 'false',
          ...session.entries,
          ...entries,
        },
        secrets: session.secrets,
      });
      await page.goto(at);
    });
  },

  shot: async ({ page }, provide) => {
    mkdirSync(RESULTS, { recursive: true });
    await provide(async (name) => void (await page.screenshot({ path: path.join(RESULTS, `${name}.png`) })));
  },
});

export { expect } from '@playwright/test';
