import { startCompany, startOutside, type TestCompany, type TestCompanyOptions } from '~server/testing';
import { afterAll, afterEach, vi } from 'vitest';

import { OUTSIDE_BASE } from '@/config';
import { BASE } from '@/core/backend/apiClient';
import { clearNetSession, type NetUser, saveNetSession, saveNetSessionExpiry } from '@/core/session/netToken';
import { userRole } from '@/core/session/signedIn';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { files } from '@/platform/fileSystem/index.node';
import { keyValue, storedEntries } from '@/platform/keyValue/index.node';
import { secureEntries } from '@/platform/secureStore/index.node';
import { sqliteFiles } from '@/platform/sqlite/index.node';

/**
 * Starts the company's backend where the app looks for it, for one test file:
 *
 *     const company = await companyForTests();
 *     it('…', async () => {
 *       await signInOnPhone(company, '13900000005');
 */
export async function companyForTests(options: TestCompanyOptions = {}): Promise<TestCompany> {
  const company = await startCompany({ ...options, port: Number(new URL(BASE).port) });
  afterEach(() => {
    company.faults.clear();
    resetMemoryCaches();
  });
  afterAll(() => company.stop());
  return company;
}

/** Starts the third-party services in the same way. Each test sees only its own requests. */
export async function outsideForTests() {
  const outside = await startOutside(Number(new URL(OUTSIDE_BASE).port));
  afterEach(() => {
    outside.faults.clear();
    outside.requests.length = 0;
  });
  afterAll(() => outside.stop());
  return outside;
}

/** Stores a session on the phone as the network sign-in does. */
export async function signInOnPhone(company: TestCompany, phone: string): Promise<void> {
  const { token, refreshToken, sessionExpiresAt } = company.signIn(phone);
  const { data } = await company.with({ Authorization: `Bearer ${token}` }).get('/user/me');
  await clearNetSession();
  await saveNetSession(token, refreshToken, data as NetUser);
  await saveNetSessionExpiry(sessionExpiresAt);
  await userRole.write((data as NetUser).role);
}

const firstStart = { keyValue, storedEntries, secureEntries, files, sqliteFiles };
let started = firstStart;
afterEach(() => void (started = firstStart));

/**
 * Simulates an app restart with the stored entries, files and tables. Everything in memory is lost: import the
 * app's modules again, with `await import(…)`.
 */
export async function restartApp(): Promise<void> {
  const before = started;
  vi.resetModules();
  started = {
    ...(await import('@/platform/keyValue/index.node')),
    ...(await import('@/platform/secureStore/index.node')),
    ...(await import('@/platform/fileSystem/index.node')),
    ...(await import('@/platform/sqlite/index.node')),
  };
  for (const [key, text] of before.storedEntries) started.storedEntries.set(key, text);
  for (const [key, text] of before.secureEntries) started.secureEntries.set(key, text);
  for (const [path, file] of before.files) started.files.set(path, file);
  for (const [name, database] of before.sqliteFiles) {
    if (database.inTransaction) database.exec('ROLLBACK');
    started.sqliteFiles.set(name, database);
  }
}

/**
 * Runs `work`, which must not fail, and ends the app at its `last`-th storage access, before or after the
 * access takes effect. Work with fewer accesses completes.
 */
export async function endAppAtStorageAccess(
  last: number,
  isBefore: boolean,
  work: () => Promise<unknown>,
): Promise<void> {
  const { keyValue } = started;
  const touches = { ...keyValue };
  const never = new Promise<never>(() => {});
  let left = last;
  let end = () => {};
  const isEnded = new Promise<boolean>((resolve) => (end = () => resolve(false)));
  const touching = Object.entries(touches).map(([name, touch]) => [
    name,
    async (...values: never[]) => {
      left--;
      if (left > 0) return (touch as (...given: never[]) => unknown)(...values);
      if (left === 0 && !isBefore) await (touch as (...given: never[]) => unknown)(...values);
      end();
      return never;
    },
  ]);
  Object.assign(keyValue, Object.fromEntries(touching));
  if (await Promise.race([isEnded, work().then(() => true)])) Object.assign(keyValue, touches);
  else await restartApp();
}

/** Waits until the check passes, long enough for a machine that is busy with other tests. */
export const eventually = (check: () => void | Promise<void>): Promise<void> =>
  vi.waitFor(check, { timeout: 10_000 });

/** Returns the seeds for a randomized test: the usual ones, or the range in ROUNDS, such as `1-300`. */
export function seededRounds(usual: string, ...others: number[]): number[] {
  const [first = 1, last = first] = (process.env.ROUNDS ?? usual).split('-').map(Number);
  const rounds = Array.from({ length: last - first + 1 }, (_, at) => first + at);
  return process.env.ROUNDS ? rounds : [...rounds, ...others];
}
