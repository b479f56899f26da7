import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { getAppMode } from '@/core/session/connectionMode';
import { jsonRecord } from '@/core/storage/jsonEntry';
import { type Fields, firstNonNull } from '@/records/base/fields';
import { answerOrLast, changeAnswers } from '@/records/base/answers/lastAnswers';
import { acceptedData, requestOptions } from '@/records/base/requests';

import { DEFAULT_FUEL_SETTINGS, type FuelSettings } from '../fuelTypes';
import { addMissingSettings, openFuel, SETTING_NAMES } from './tables';

/** Settings for calculating the cost of trips: one row on the phone, one record per company on the backend. */

const SETTINGS = '/api/v1/fuel-cost/settings';

async function readOnPhone(): Promise<FuelSettings> {
  const [row] = await (
    await openFuel()
  ).all<FuelSettings>(`SELECT id, ${SETTING_NAMES.join(', ')} FROM fuel_settings ORDER BY id LIMIT 1`);
  return row ?? { ...DEFAULT_FUEL_SETTINGS };
}

const camelCase = (name: string) => name.replace(/_(\w)/g, (_, letter: string) => letter.toUpperCase());

function fromNet(data: Fields): FuelSettings {
  const settings: FuelSettings = { ...DEFAULT_FUEL_SETTINGS };
  for (const name of SETTING_NAMES) {
    settings[name] = Number(firstNonNull(data, camelCase(name), name) ?? settings[name]);
  }
  return settings;
}

interface FoundSettings {
  settings: FuelSettings;
  /**
   * The backend's settings couldn't be read. These are the phone's or the defaults, to be used for display
   * only.
   */
  isStandIn: boolean;
}

const QUESTION = 'fuel settings';

async function askBackend(): Promise<FoundSettings> {
  const { code, data } = await readEnvelope<Fields>(await apiFetch(SETTINGS));
  const given = code === 200 ? data : null;
  return { settings: fromNet(given ?? {}), isStandIn: !given };
}

/**
 * Returns the last known settings while the backend doesn't respond. Exports set `waits` to wait for its
 * answer.
 */
export async function findFuelSettings({ waits = false } = {}): Promise<FoundSettings> {
  if ((await getAppMode()) === 'offline') return { settings: await readOnPhone(), isStandIn: false };
  const otherwise = async () => ({ settings: await readOnPhone(), isStandIn: true });
  return (await answerOrLast(QUESTION, askBackend, { otherwise, waits })).value;
}

export const getFuelSettings = async (): Promise<FuelSettings> => (await findFuelSettings()).settings;

/** Settings that are null or undefined aren't changed. */
export async function updateFuelSettings(changes: Partial<FuelSettings>): Promise<void> {
  const given = Object.fromEntries(
    SETTING_NAMES.filter((name) => changes[name] != null).map((name) => [name, changes[name]]),
  );
  if ((await getAppMode()) === 'network') {
    await acceptedData(await apiFetch(SETTINGS, requestOptions('PUT', given)), '保存油费设置失败');
    changeAnswers<FoundSettings>(QUESTION, (last) => ({
      ...last,
      settings: { ...last.settings, ...given },
    }));
    const { id, ...stored } = await readOnPhone().catch(() => DEFAULT_FUEL_SETTINGS);
    await upsertFuelMonthlySnapshot({ ...stored, ...given, id });
    return;
  }
  const database = await openFuel();
  await addMissingSettings(database);
  const set = SETTING_NAMES.map((name) => `${name} = coalesce(?, ${name})`).join(', ');
  await database.run(
    `UPDATE fuel_settings SET ${set}, updated_at = datetime('now')
     WHERE id = (SELECT min(id) FROM fuel_settings)`,
    SETTING_NAMES.map((name) => changes[name] ?? null),
  );
  await upsertFuelMonthlySnapshot(await readOnPhone());
}

/** Resets the settings to their defaults for all months. */
export async function resetFuelSettingsOnPhone(): Promise<void> {
  const database = await openFuel();
  await database.run('DELETE FROM fuel_settings');
  await addMissingSettings(database);
  await snapshots.remove();
}

/** The settings as they were last saved in each month, by "YYYY-MM". */
const snapshots = jsonRecord<Record<string, FuelSettings>>('@fuel_cost_monthly_snapshots');

/**
 * Stores the settings for the present month, in UTC. Errors are only logged, since the settings themselves
 * are saved.
 */
export async function upsertFuelMonthlySnapshot(settings: FuelSettings): Promise<void> {
  const month = new Date().toISOString().slice(0, 7);
  await snapshots
    .change((stored) => ({ ...stored, [month]: { ...settings } }))
    .catch((error: unknown) => console.warn('[fuel] upsertFuelMonthlySnapshot failed:', error));
}

/**
 * Returns the settings saved last up to the end of that month, else today's. Offered to features; none calls
 * it.
 */
export async function getFuelSettingsForMonth(month: string): Promise<FuelSettings> {
  const stored = await snapshots.read();
  const latest = Object.keys(stored)
    .filter((key) => key <= month)
    .sort()
    .at(-1);
  if (latest) return { ...DEFAULT_FUEL_SETTINGS, ...stored[latest], id: DEFAULT_FUEL_SETTINGS.id };
  return getFuelSettings().catch(() => ({ ...DEFAULT_FUEL_SETTINGS }));
}
