import { expect, it, onTestFinished, vi } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { clearNetSession } from '@/core/session/netToken';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { setAppState } from '@/platform/appState/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { setReachability } from '@/platform/network/index.node';

import {
  buildWatermarkText,
  currentWatermark,
  getWatermarkConfig,
  startWatermark,
  WATERMARK_DEFAULT,
  watermarkColor,
} from './watermark';

const company = await companyForTests();
const PATH = '/api/v1/settings/watermark_config';
const SHOWN = { ...WATERMARK_DEFAULT, appEnabled: true };

it.each([
  [{}, WATERMARK_DEFAULT],
  ['no settings', WATERMARK_DEFAULT],
  [{ appEnabled: 'yes', phoneMask: 'none', color: 'red' }, WATERMARK_DEFAULT],
  [
    { opacity: 0.5, fontSize: 4, rotate: 30 },
    { ...WATERMARK_DEFAULT, opacity: 0.3, fontSize: 10, rotate: 0 },
  ],
  [
    { opacity: '0.2', rotate: -120, gapX: 1000, gapY: '' },
    { ...WATERMARK_DEFAULT, opacity: 0.2, rotate: -90, gapX: 600, gapY: 60 },
  ],
  [
    { opacity: null, fontSize: 'big', color: '#aBc' },
    { ...WATERMARK_DEFAULT, opacity: 0.02, color: '#aBc' },
  ],
])('limits the settings %j to valid values', async (data, config) => {
  await signInOnPhone(company, '13900000005');
  company.faults.answer(`GET ${PATH}`, 200, { code: 200, data });
  expect(await getWatermarkConfig()).toEqual(config);
});

it('settings are cached for five minutes, reloaded on demand, and never requested offline', async () => {
  await signInOnPhone(company, '13900000005');
  company.setSetting('watermark_config', { appEnabled: true });
  const asked = () => company.requests.filter(({ path }) => path === PATH).length;
  const before = asked();
  for (const force of [false, false, true])
    expect(await getWatermarkConfig(force)).toMatchObject({ appEnabled: true });
  expect(asked() - before).toBe(2);
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + 5 * 60_000 });
  onTestFinished(() => void vi.useRealTimers());
  await getWatermarkConfig();
  expect(asked() - before).toBe(3);
  await setAppMode('offline');
  expect(await getWatermarkConfig(true)).toBeNull();
  expect(asked() - before).toBe(3);
});

const DAY = todayKey();
it.each([
  [{}, '王磊', '13900000005', `王磊 · ****0005 · ${DAY}`],
  [{ phoneMask: 'full', showDate: false }, '王磊', '13900000005', '王磊 · 13900000005'],
  [{ showName: false }, '王磊', '0005', `0005 · ${DAY}`],
  [{}, '', '', ''],
] as const)(
  'with the settings %j, the name "%s" and the phone "%s", it reads "%s"',
  (config, name, phone, text) => {
    expect(buildWatermarkText({ ...SHOWN, ...config }, { name, phone })).toBe(text);
  },
);

it.each([
  ['#1890ff', 'rgba(24, 144, 255, 0.1)'],
  ['#18f', 'rgba(15, 23, 42, 0.1)'],
])('the colour %s is drawn as %s', (color, drawn) => {
  expect(watermarkColor({ ...SHOWN, color })).toBe(drawn);
});

it.each([
  [{ userPhone: '13811112222', offline_username: '古丽' }, `古丽 · ****2222 · ${DAY}`],
  [{ userPhone: '13811112222', offline_username: '13811112222' }, `****2222 · ${DAY}`],
  [
    { offline_username: '离线用户', currentUser: '{"phone":"13811112222","display_name":"古丽"}' },
    `古丽 · ****2222 · ${DAY}`,
  ],
  [{ userPhone: '13811112222', currentUser: 'no JSON' }, `****2222 · ${DAY}`],
  [{ userPhone: '13811112222', app_mode: 'offline' }, ''],
])("without a session, takes the user's name from %j", async (entries, text) => {
  for (const [key, value] of Object.entries(entries)) storedEntries.set(key, value);
  expect(await currentWatermark(SHOWN)).toBe(text);
});

it('names the signed-in user, and is empty while switched off', async () => {
  await signInOnPhone(company, '13900000005');
  storedEntries.set('offline_username', '别人');
  expect(await currentWatermark(SHOWN)).toBe(`王磊 · ****0005 · ${DAY}`);
  expect(await currentWatermark(WATERMARK_DEFAULT)).toBe('');
});

it('appears after a sign-in while the app runs, and stays when the session ends', async () => {
  company.setSetting('watermark_config', { appEnabled: true });
  let drawn: string | null = null;
  const stop = startWatermark((text) => (drawn = text));
  const isDrawn = (text: string) => eventually(() => expect(drawn).toBe(text));
  await isDrawn('');
  await signInOnPhone(company, '13900000005');
  storedEntries.set('userPhone', '13900000005');
  setAppState('active');
  await isDrawn(`王磊 · ****0005 · ${DAY}`);
  await clearNetSession();
  setAppState('active');
  await isDrawn(`****0005 · ${DAY}`);
  stop();
});

it.each([
  ['when the network is back', () => setReachability(true)],
  ['a minute later', () => void (vi.setSystemTime(Date.now() + 60_000), setAppState('active'))],
])('appears after an offline start %s', async (_, wake) => {
  await signInOnPhone(company, '13900000005');
  company.setSetting('watermark_config', { appEnabled: true });
  company.faults.refuse(/./);
  vi.useFakeTimers({ toFake: ['Date'] });
  let drawn: string | null = null;
  const stop = startWatermark((text) => (drawn = text));
  setReachability(false);
  await eventually(() => expect(drawn).toBe(''));
  company.faults.clear();
  wake();
  await eventually(() => expect(drawn).toContain('王磊'));
  stop();
  vi.useRealTimers();
});
