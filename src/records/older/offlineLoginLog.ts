import { askBackend } from '@/core/backend/apiClient';
import { inTurn } from '@/core/lib/async';
import { getDeviceModel, getDeviceOsVersion } from '@/core/session/deviceIdentity';
import { jsonList } from '@/core/storage/jsonEntry';

/** Sign-ins of the offline edition, stored on the phone until they have been sent to the company's backend. */

export interface OfflineLoginLog {
  deviceType?: string;
  deviceModel?: string;
  osName?: string;
  osVersion?: string;
  browser?: string;
  /** The phone number; empty when there was none. */
  username: string;
  device: string;
  result: 'success' | 'fail';
  ts: string;
}

const entries = jsonList<OfflineLoginLog>('offline_login_logs', { unreadableIsEmpty: true });

function describeDevice(): Partial<OfflineLoginLog> {
  try {
    return {
      deviceType: 'mobile',
      deviceModel: getDeviceModel(),
      osName: 'Android',
      osVersion: getDeviceOsVersion(),
      browser: 'App 内置',
    };
  } catch {
    return {};
  }
}

/** Records a sign-in. Never fails, since nobody should be kept from working because of the log. */
export async function recordOfflineLogin(
  entry: Pick<OfflineLoginLog, 'username' | 'device' | 'result'>,
): Promise<void> {
  const logged = { ...describeDevice(), ...entry, ts: new Date().toISOString() };
  await entries.change((list) => [...list, logged]).catch(() => undefined);
}

/** Offered to features; none calls it. */
export const getOfflineLoginLogs = (): Promise<OfflineLoginLog[]> => entries.read();

/**
 * Sends an entry and returns whether it has arrived. The offline edition has no session, so there are no token
 * and device headers.
 */
async function isDelivered({ ts: _, ...entry }: OfflineLoginLog): Promise<boolean> {
  try {
    const answer = await askBackend('/api/v1/logs/offline-login', {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(entry),
    });
    return answer.ok;
  } catch {
    return false;
  }
}

async function upload(): Promise<void> {
  const sent = await entries.readStrict();
  const left: OfflineLoginLog[] = [];
  for (const entry of sent) if (!(await isDelivered(entry))) left.push(entry);
  // Entries recorded in the meantime come after those that were read.
  if (left.length < sent.length) await entries.change((list) => [...left, ...list.slice(sent.length)]);
}

/** Sends the log. Runs one at a time; the next run includes what was recorded during this one. Never fails. */
export const syncOfflineLoginLogs = (): Promise<void> =>
  inTurn('offline login upload', upload).catch(() => undefined);
