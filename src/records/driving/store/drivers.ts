import { apiFetch } from '@/core/backend/apiClient';
import type { ApiEnvelope } from '@/core/backend/envelope';
import { makeId } from '@/core/lib/ids';
import { getAppMode } from '@/core/session/connectionMode';
import { type Fields, firstTruthy } from '@/records/base/fields';
import { answerOrLast, changeAnswers } from '@/records/base/answers/lastAnswers';
import { acceptedData, RefusedError, requestOptions } from '@/records/base/requests';

import type { FuelDriver } from '../fuelTypes';
import { fuelDatabase, openFuel } from './tables';

const DRIVERS = '/api/v1/fuel-cost/drivers';
const QUESTION = 'fuel drivers';
const driverPath = (id: string) => `${DRIVERS}/${encodeURIComponent(id)}`;

const readOnPhone = async (): Promise<FuelDriver[]> =>
  (await openFuel()).all('SELECT * FROM fuel_drivers ORDER BY name');

async function readOnBackend(): Promise<FuelDriver[]> {
  const answer = await apiFetch(DRIVERS);
  const { code, msg, data } = await answer.json<ApiEnvelope<Fields[]>>();
  if (code !== 200) throw new RefusedError(msg || `HTTP ${answer.status}`, answer.status);
  return (data ?? []).map((driver) => ({
    id: driver.id as string,
    name: driver.name as string,
    groupId: (firstTruthy(driver, 'groupId', 'group_id') ?? '') as string,
  }));
}

/**
 * Reads drivers for display. While the backend doesn't respond, returns its last known answer or those on the
 * phone. Null when there are none and the backend hasn't confirmed this.
 */
export async function getFuelDrivers(): Promise<FuelDriver[] | null> {
  if ((await getAppMode()) === 'offline') return readOnPhone();
  const { value, isAnswered } = await answerOrLast(QUESTION, readOnBackend, { otherwise: readOnPhone });
  return isAnswered || value.length > 0 ? value : null;
}

const changeKnown = (change: (drivers: FuelDriver[]) => FuelDriver[]) => changeAnswers(QUESTION, change);

/** Reads drivers for backups and merges. Throws when they can't be read. */
export const readFuelDrivers = async (): Promise<FuelDriver[]> =>
  (await getAppMode()) === 'network' ? readOnBackend() : readOnPhone();

export async function addFuelDriver(name: string): Promise<FuelDriver> {
  if ((await getAppMode()) === 'network') {
    const answer = await apiFetch(DRIVERS, requestOptions('POST', { name }));
    const data = await acceptedData<FuelDriver>(answer, '添加司机失败', 'created');
    const driver = { id: data?.id ?? '', name: data?.name || name };
    changeKnown((drivers) => [...drivers, driver]);
    return driver;
  }
  const driver = { id: makeId('driver', 9), name };
  await (await openFuel()).run('INSERT INTO fuel_drivers (id, name) VALUES (?, ?)', [driver.id, name]);
  return driver;
}

/** Existing trips keep the driver's old name. */
export async function updateFuelDriver(id: string, name: string): Promise<void> {
  if ((await getAppMode()) === 'network') {
    await acceptedData(await apiFetch(driverPath(id), requestOptions('PUT', { name })), '修改司机失败');
    changeKnown((drivers) => drivers.map((driver) => (driver.id === id ? { ...driver, name } : driver)));
  } else await (await openFuel()).run('UPDATE fuel_drivers SET name = ? WHERE id = ?', [name, id]);
}

/** The driver's trips aren't deleted. */
export async function deleteFuelDriver(id: string): Promise<void> {
  if ((await getAppMode()) === 'network') {
    await acceptedData(await apiFetch(driverPath(id), requestOptions('DELETE')), '删除司机失败');
    changeKnown((drivers) => drivers.filter((driver) => driver.id !== id));
  } else await (await openFuel()).run('DELETE FROM fuel_drivers WHERE id = ?', [id]);
}

/** Replaces all drivers on the phone. Does nothing in the network edition. */
export async function saveFuelDrivers(drivers: readonly FuelDriver[]): Promise<void> {
  if ((await getAppMode()) === 'offline') await putDriversOnPhone(drivers);
}

export async function putDriversOnPhone(drivers: readonly FuelDriver[]): Promise<void> {
  await openFuel();
  const rows = drivers.map(({ id, name }) => ({ id, name }));
  await fuelDatabase.replaceAll('fuel_drivers', rows, 'INSERT OR REPLACE');
}
