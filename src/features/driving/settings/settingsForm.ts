import { DEFAULT_FUEL_SETTINGS, type FuelSettings, VEHICLES, type VehicleType } from '@/records/driving';
import { leadingNumber } from '@/records/vocabulary/typedNumbers';

import { yuan } from '../values';

export type SettingName = Exclude<keyof FuelSettings, 'id'>;
export type SettingsForm = Record<SettingName, string>;

const NAMES = Object.keys(DEFAULT_FUEL_SETTINGS).filter((name) => name !== 'id') as SettingName[];

const eachSetting = <Value>(valueOf: (name: SettingName) => Value) =>
  Object.fromEntries(NAMES.map((name) => [name, valueOf(name)])) as Record<SettingName, Value>;

export const settingsFormOf = (settings: FuelSettings): SettingsForm =>
  eachSetting((name) => String(settings[name] ?? DEFAULT_FUEL_SETTINGS[name]));

/** Converts the form to settings. A text without a number, or with 0, becomes the default. */
export const settingsOf = (form: SettingsForm): FuelSettings => ({
  id: 1,
  ...eachSetting((name) => {
    const typed = leadingNumber(form[name]) ?? 0;
    return (name === 'split_count' ? Math.trunc(typed) : typed) || DEFAULT_FUEL_SETTINGS[name];
  }),
});

/** Returns the cost per 100 km and per km for each kind of vehicle. */
export function conversionLines(form: SettingsForm): string[] {
  const settings = settingsOf(form);
  const typed = (name: SettingName) => form[name] || DEFAULT_FUEL_SETTINGS[name];
  const line = (kind: VehicleType) => {
    const { label, consumption, price, unit } = VEHICLES[kind];
    const cost = settings[consumption] * settings[price];
    const product = `百公里 ${typed(consumption)}${unit} × ¥${typed(price)}`;
    return `· ${label}：${product} = ${yuan(cost)}/百公里 ≈ ${yuan(cost / 100)}/公里`;
  };
  return [line('fuel'), line('hybrid'), line('ev')];
}
