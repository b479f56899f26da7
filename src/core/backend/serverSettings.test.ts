import { beforeEach, expect, it } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';

import {
  getBackendUserAccessEnabled,
  getServerMapPerm,
  getServerPhotoAutoClean,
  getServerPhotoSaveMode,
  getServerUploadSwitches,
  getServerUploadSwitchesStrict,
  refreshServerPhotoSaveMode,
  setBackendUserAccessEnabled,
} from './serverSettings';

const company = await companyForTests();
const SETTINGS = 'GET /settings';
const ALL = { enabled: true, camera: true, sitePhoto: true, bill: true, contract: true };

const answerSettings = (data: unknown, status = 200) =>
  company.faults.answer(SETTINGS, status, { code: status, data });
const timesAsked = () =>
  company.requests.filter(({ method, path }) => `${method} ${path}` === SETTINGS).length;
const readAll = () =>
  Promise.all([
    getServerPhotoSaveMode(),
    getServerUploadSwitches(),
    getServerUploadSwitchesStrict(),
    getServerPhotoAutoClean(),
    getServerMapPerm(),
  ]);

beforeEach(() => {
  company.requests.length = 0;
});

it.each([
  [{ scope: 'team', customer: 'all' }, 'team', 'team'],
  [{ customer: 'team', lead: 'group' }, 'team', 'own_group'],
  [{ scope: 'team', lead: 'own_group' }, 'team', 'own_group'],
  [undefined, 'all', 'all'],
])('reads the map permission %j', async (map, customer, lead) => {
  answerSettings({ map });
  expect(await getServerMapPerm()).toEqual({ customer, lead });
});

it.each([
  [30, 30],
  [0, 1],
  [1000, 365],
  [7.5, 7.5],
  [null, 1],
  [undefined, 7],
  ['bald', 7],
])('reads the photo clean-up period %j as %d days', async (days, expected) => {
  answerSettings({ photoAutoClean: { days } });
  expect(await getServerPhotoAutoClean()).toEqual({ enabled: true, days: expected });
});

it("treats upload switches missing from the backend's answer as on", async () => {
  answerSettings({ upload: { bill: false } });
  expect(await getServerUploadSwitches()).toEqual({ ...ALL, bill: false });
  expect(await getServerUploadSwitchesStrict()).toEqual({ ...ALL, bill: false });
});

it('requests all settings once, and caches them until they are refreshed', async () => {
  answerSettings({ photos: { saveMode: 'local' }, upload: ALL });
  await readAll();
  expect(timesAsked()).toBe(1);
  company.faults.clear();
  company.setSetting('photo_save_mode', 'server');
  expect(await getServerPhotoSaveMode()).toBe('local');
  refreshServerPhotoSaveMode();
  expect(await getServerPhotoSaveMode()).toBe('server');
  expect(timesAsked()).toBe(2);
});

it('uses defaults after a failed request, and asks again next time', async () => {
  company.faults.refuse(SETTINGS);
  const unknown = ['server', ALL, null, { enabled: true, days: 7 }, { customer: 'all', lead: 'all' }];
  expect(await readAll()).toEqual(unknown);
  company.faults.clear();
  answerSettings({}, 500);
  expect(await readAll()).toEqual(unknown);
  company.faults.clear();
  answerSettings({
    photos: { saveMode: 'local' },
    upload: { bill: false },
    photoAutoClean: { days: 3 },
    map: { scope: 'team' },
  });
  const uploads = { ...ALL, bill: false };
  expect(await readAll()).toEqual([
    'local',
    uploads,
    uploads,
    { enabled: true, days: 3 },
    { customer: 'team', lead: 'team' },
  ]);
});

it("returns the last known settings after a second when the backend doesn't answer", async () => {
  answerSettings({ photos: { saveMode: 'local' } });
  await getServerPhotoSaveMode();
  refreshServerPhotoSaveMode();
  company.faults.clear();
  const release = company.faults.hold(SETTINGS);
  const began = Date.now();
  expect([await getServerPhotoSaveMode(), await getServerMapPerm(), await getServerPhotoSaveMode()]).toEqual([
    'local',
    { customer: 'all', lead: 'all' },
    'local',
  ]);
  expect(Date.now() - began).toBeLessThan(1_500);
  release();
  await eventually(async () => expect(await getServerPhotoSaveMode()).toBe('server'));
});

it('uses defaults in the offline edition, without asking the backend', async () => {
  await setAppMode('offline');
  expect(await readAll()).toEqual([
    'local',
    ALL,
    ALL,
    { enabled: true, days: 7 },
    { customer: 'all', lead: 'all' },
  ]);
  expect(timesAsked()).toBe(0);
});

it('lets only a super administrator open the administration site to users', async () => {
  await signInOnPhone(company, '13900000005');
  expect(await setBackendUserAccessEnabled(true)).toBe(false);
  const administrator = company.db.one<{ id: string }>("SELECT id FROM users WHERE role = 'super_admin'")!.id;
  await signInOnPhone(company, administrator);
  expect(await setBackendUserAccessEnabled(true)).toBe(true);
  expect(await getBackendUserAccessEnabled()).toBe(true);
});
