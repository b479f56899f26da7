import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { documentFolder, writeText } from '@/platform/fileSystem';
import { keyValue, keyValueFaults, storedEntries } from '@/platform/keyValue/index.node';
import { calendar, calendarBook } from '@/platform/calendar/index.node';
import { notifications } from '@/platform/notifications/index.node';
import { permissionStates } from '@/platform/permissions/index.node';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import { readStoredList } from '@/records/base/fields';
import { readSitePhotoEntries, readSitePhotos } from '@/records/base/sitePhotos';
import {
  addLocalVisit,
  compareWithKnown,
  getLocalVisits,
  patchCustomerFields,
  readListedLines,
  readLocalCustomersRaw,
  readLocalVisits,
  rememberImportedLines,
  saveDraftCustomer,
  saveLocalCustomers,
  saveVisitedCustomer,
  updateLocalCustomer,
  updateLocalVisit,
} from '@/records/customers';
import { storeEntry } from '@/records/customers/onPhone/visits';
import { getCustomerBills, saveCustomerBills } from '@/records/files/customerFiles';
import { addLocalOutcallCustomer, saveCachedFollowup, updateLocalOutcallCustomer } from '@/records/leads';
import { updateFuelRecord } from '@/records/driving';
import { readPhotoRecordsOnPhone } from '@/records/photos';
import {
  markCalendarSynced,
  readReminders,
  updateLocalReminder,
  updateLocalReminderStatus,
} from '@/records/reminders';

import { fileOf, fillPhone, reminder, takeNewPhone, TIME } from '../testing';
import type { BackupData } from './backupData';
import { getAllLocalData } from './collecting';
import { appendLocalData, importAllLocalData, mergeLocalData, relinkPhotos } from './importing';
import { exportToJSON, importFromJSON } from './jsonExport';
import { isPrivateAddress } from './ownStorage';
import { prepareEventRestore } from './restoredEvents';

beforeEach(() => setAppMode('offline'));

const LATER = '2099-01-01T00:00:00.000Z';
const MODES = [importAllLocalData, mergeLocalData, appendLocalData];
const storedData = async () => ({ ...(await getAllLocalData()), timestamp: 0, fuelDrivers: [] });

it.each([
  [{ updatedAt: TIME }, { updatedAt: TIME }, 0],
  [{ updatedAt: TIME }, { updated_at: '2020-01-01T00:00:00Z', updatedAt: LATER }, 1],
  [{ updated_at: TIME }, { updated_at: '2026-03-01 08:00:01' }, 1],
  [{ updated_at: TIME }, { updated_at: '2026-03-01T07:59:59' }, 0],
  [{}, { updatedAt: LATER }, 0],
])('merging a customer with %o and an imported one with %o updates %i', async (local, incoming, updated) => {
  await importAllLocalData({ customers: [{ id: 'a', name: '旧', ...local }] });
  const stats = await mergeLocalData({ customers: [{ id: 'a', name: '新', ...incoming }, { id: 'b' }] });
  expect(stats).toEqual({ added: 1, updated, unchanged: 1 - updated, total: 2 });
  expect(await readLocalCustomersRaw()).toMatchObject([{ name: updated ? '新' : '旧' }, { id: 'b' }]);
});

it('merging a backup drops the pending-upload mark of its records', async () => {
  const waiting = { _pendingSync: true, created_at: TIME };
  await mergeLocalData({
    customers: [{ id: 'a', name: '甲', ...waiting }],
    leadFollowups: [{ id: 'f', customer_id: 'l', ...waiting }],
  });
  expect(await getAllLocalData()).toMatchObject({ customers: [{ id: 'a' }], leadFollowups: [{ id: 'f' }] });
  expect([...storedEntries.values()].join()).not.toContain('_pendingSync');
});

it('a merge keeps the edits made on either phone', async () => {
  await fillPhone();
  const made = await getAllLocalData();
  const common = {
    ...made,
    visits: made.visits?.map((visit) => ({ ...visit, updated_at: TIME })),
    fuelRecords: made.fuelRecords?.map((trip) => ({ ...trip, updated_at: TIME })),
    customers: made.customers?.map((customer) => ({ ...customer, updatedAt: TIME })),
  };
  const editedBy = async (edit: () => Promise<unknown>) => {
    await importAllLocalData(common);
    await edit();
    return getAllLocalData();
  };
  const one = await editedBy(() =>
    Promise.all([updateLocalCustomer('c1', { notes: '改' }), updateFuelRecord('t1', { note: '改' })]),
  );
  const other = await editedBy(() =>
    Promise.all([updateLocalVisit('v1', { content: '改' }), updateLocalReminder('r1', { content: '改' })]),
  );
  for (const [own, incoming] of [
    [one, other],
    [other, one],
  ] as const) {
    await importAllLocalData(own);
    await mergeLocalData(incoming);
    expect(await getAllLocalData()).toMatchObject({
      customers: [{ notes: '改' }],
      fuelRecords: [{ note: '改' }],
      visits: [{ content: '改' }],
      reminders: [{ content: '改' }],
    });
  }
});

it.each(MODES)(
  "after %o, re-importing a customer list doesn't duplicate a corrected customer",
  async (importing) => {
    const row = { shop_sign_name: '天山超市', phone: '13800000001', address: '喀什市人民西路9号' };
    await importAllLocalData({ customers: [{ id: 'c', ...row }] });
    await rememberImportedLines([row], 'list');
    await updateLocalCustomer('c', { address: '喀什市文化路103号' });
    const backup = structuredClone(await getAllLocalData());
    await takeNewPhone();
    await importing(backup);
    await importing(backup);
    const lines = await readListedLines();
    expect(lines).toHaveLength(1);
    const { added } = compareWithKnown([{ row }], await readLocalCustomersRaw(), 'list', lines);
    expect(added).toEqual([]);
  },
);

it('a merge completes a draft that was completed on the other phone', async () => {
  await importAllLocalData({ customers: [] });
  await saveDraftCustomer({ shop_sign_name: '天山酒店' });
  const [draft] = await readLocalCustomersRaw();
  await saveVisitedCustomer(draft!.id, { isDraft: false, status: '有意向' }, []);
  const other = structuredClone(await getAllLocalData());
  await saveLocalCustomers([draft!]);
  await mergeLocalData(other);
  expect(await readLocalCustomersRaw()).toMatchObject([{ isDraft: false, status: '有意向' }]);
});

it('a merge takes over later draft edits, but keeps a completed customer completed', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await importAllLocalData({ customers: [] });
  await saveDraftCustomer({ shop_sign_name: '天山酒店' });
  const [draft] = await readLocalCustomersRaw();
  const finish = () => saveVisitedCustomer(draft!.id, { isDraft: false, status: '有意向' }, []);
  for (const finishHere of [null, finish]) {
    await saveLocalCustomers([draft!]);
    vi.advanceTimersByTime(60_000);
    await finishHere?.();
    const here = await readLocalCustomersRaw();
    await saveLocalCustomers([draft!]);
    vi.advanceTimersByTime(60_000);
    await saveDraftCustomer({ ...draft, phone: '13800000001' });
    const other = structuredClone(await getAllLocalData());
    await saveLocalCustomers(here);
    await mergeLocalData(other);
    const isDraft = !finishHere;
    expect(await readLocalCustomersRaw()).toMatchObject([{ phone: '13800000001', isDraft }]);
  }
});

it('merges different changes that two phones made to the same record', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  await fillPhone();
  const common = await getAllLocalData();
  const addPhoto = async (name: string) =>
    patchCustomerFields('c1', {
      site_photos: [
        ...readSitePhotoEntries((await readLocalCustomersRaw())[0]!.site_photos),
        await fileOf(name),
      ],
    } as never);
  const visit = (visitDate: string) => addLocalVisit('c1', { visitType: '实地拜访', visitDate });
  const after = async (...works: (() => Promise<unknown>)[]) => {
    await importAllLocalData(common);
    for (const work of works) {
      vi.setSystemTime(Date.now() + 60_000);
      await work();
    }
    return getAllLocalData();
  };
  const one = await after(
    () => addPhoto('one.jpg'),
    () => updateLocalCustomer('c1', { phone: '13700137000', notes: '旧' }),
    () => updateLocalOutcallCustomer('l1', { phone: '13700137000' }),
    () => updateLocalReminderStatus('r1', 'completed'),
    () => visit('2099-03-03'),
  );
  const other = await after(
    () => addPhoto('other.jpg'),
    () => updateLocalCustomer('c1', { notes: '新' }),
    () => updateLocalOutcallCustomer('l1', { last_note: '已报价' }),
    () => updateLocalReminder('r1', { content: '带合同' }),
    () => visit('2099-03-02'),
  );
  for (const [own, incoming] of [
    [one, other],
    [other, one],
  ] as const) {
    await importAllLocalData(own);
    for (const _ of 'twice') await mergeLocalData(incoming);
    const { customers, outcallCustomers, reminders } = await getAllLocalData();
    expect(customers).toMatchObject([
      { phone: '13700137000', notes: '新', onsite_visit_count: 3, last_visit_at: '2099-03-03T12:00:00.000Z' },
    ]);
    expect(readSitePhotos(customers![0]!.site_photos).sort()).toEqual(
      ['one', 'other', 'sign', 'site'].map((name) => `${documentFolder}photos/${name}.jpg`),
    );
    expect(outcallCustomers).toMatchObject([{ phone: '13700137000', last_note: '已报价' }]);
    expect(reminders).toMatchObject([{ status: 'completed', content: '带合同' }]);
  }

  const before = await getAllLocalData();
  await patchCustomerFields('c1', { site_photos: [] });
  await mergeLocalData(before);
  expect((await readLocalCustomersRaw())[0]).toMatchObject({ site_photos: [] });
});

it('a merge never removes photo links or read marks, but adds missing ones', async () => {
  const photo = { id: 'p', photoUri: await fileOf('p.jpg'), timestamp: TIME };
  const message = { id: 'm', type: 'system', title: '', content: '', created_at: TIME };
  const older = { photoRecords: [photo, { ...photo, id: 'q' }], messages: [{ ...message, is_read: false }] };
  const bound = { boundCustomerId: 'c', boundCustomerName: '昆仑饭店' };
  const present = {
    photoRecords: [
      { ...photo, ...bound },
      { ...photo, id: 'q' },
    ],
    messages: [{ ...message, is_read: true }],
  };
  await importAllLocalData(present);
  expect(await mergeLocalData(older)).toEqual({ added: 0, updated: 0, unchanged: 3, total: 3 });
  expect(await getAllLocalData()).toMatchObject(present);
  await importAllLocalData(older);
  await mergeLocalData(present);
  expect(await getAllLocalData()).toMatchObject(present);
});

it.each(['offline', 'network'] as const)(
  'a photo taken in the offline edition shows only there, even if restored in the %s edition',
  async (edition) => {
    const userId = '13900000005';
    storedEntries.set('userPhone', userId);
    const photo = { id: 'p', photoUri: await fileOf('p.jpg'), timestamp: TIME, userId, edition: 'offline' };
    await setAppMode(edition);
    // The second import overwrites the first.
    for (let time = 0; time < 2; time++) await importAllLocalData({ photoRecords: [photo] });
    const shown = async (mode: typeof edition) => {
      await setAppMode(mode);
      return (await readPhotoRecordsOnPhone()).length;
    };
    expect([await shown('network'), await shown('offline')]).toEqual([0, 1]);
  },
);

it('merging newer records from another phone keeps the local pictures, without duplicates', async () => {
  await fillPhone();
  const there = (name: string) => `${documentFolder}photos/there_${name}.jpg`;
  const before = await getAllLocalData();
  const [customer, visit, trip] = [before.customers![0]!, before.visits![0]!, before.fuelRecords![0]!];
  const copy = await fileOf('copy.jpg');
  await writeText(copy, 'sign.jpg');
  const newer = { updated_at: LATER, updatedAt: LATER };
  await mergeLocalData({
    customers: [
      {
        ...customer,
        ...newer,
        name: '新',
        shop_sign_image: there('sign'),
        site_photos: JSON.stringify([copy, '', there('site'), there('more')]),
      },
    ],
    visits: [{ ...visit, ...newer, content: '新', images: [] }],
    fuelRecords: [
      { ...trip, ...newer, note: '新', photo_uri: there('odometer'), toll_photos: [there('toll')] },
    ],
  });
  const after = await getAllLocalData();
  expect(after.customers).toMatchObject([{ name: '新', shop_sign_image: customer.shop_sign_image }]);
  expect(readStoredList(after.customers![0]!.site_photos)).toEqual([
    copy,
    '',
    { uri: `${documentFolder}photos/site.jpg`, name: '门口' },
    there('more'),
  ]);
  expect(after.visits).toMatchObject([{ content: '新', images: visit.images }]);
  expect(after.fuelRecords).toMatchObject([
    { note: '新', photo_uri: trip.photo_uri, toll_photos: trip.toll_photos },
  ]);

  // If all records are overwritten, only the pictures that the import refers to are kept.
  await importAllLocalData({
    fuelRecords: [{ ...trip, photo_uri: there('odometer'), toll_photos: [] }],
  });
  expect((await getAllLocalData()).fuelRecords).toMatchObject([
    { photo_uri: trip.photo_uri, toll_photos: [] },
  ]);
});

it.each(MODES)(
  '%o restores the place of a visit on a new phone and encrypts its address',
  async (restore) => {
    await fillPhone();
    const place = { latitude: 39.5, longitude: 76, address: '解放北路 1 号' };
    const id = await addLocalVisit('c1', place);
    const backup = await getAllLocalData();
    await takeNewPhone();
    await restore(backup);
    expect((await getLocalVisits('c1')).find((visit) => visit.id === id)).toMatchObject(place);
    expect(storedEntries.get('local_visits_c1')).not.toContain(place.address);
  },
);

it('relinking a found photo keeps the pictures embedded in the visit', async () => {
  await fillPhone();
  const [inside, gone, found] = [
    'data:image/jpeg;base64,AAAA',
    'file:///gone.jpg',
    await fileOf('found.jpg'),
  ];
  await addLocalVisit('c1', { id: 'v2', images: [inside, gone] });
  await relinkPhotos(new Map([[gone, found]]));
  const [row] = (await readLocalVisits()).filter(({ id }) => id === 'v2');
  expect(readStoredList(row!.images)).toEqual([inside, found]);
  expect((await getLocalVisits('c1')).at(-1)!.images).toEqual([inside, found]);
});

it('imported visits appear under their customers, keep their position and can be edited', async () => {
  await fillPhone();
  const moved = { id: 'v1', customer_id: 'c2', content: '改', updated_at: LATER };
  await mergeLocalData({ visits: [moved, { id: 7, customer_id: 'c1', content: '一' }] });
  expect(await getLocalVisits('c2')).toMatchObject([{ id: 'v1', content: '改', latitude: 39.4 }]);
  expect(await appendLocalData({ visits: [{ id: 7 }] })).toMatchObject({ added: 0 });
  await updateLocalVisit('7', { content: '二' });
  expect(await getLocalVisits('c1')).toMatchObject([{ id: '7', content: '二' }]);

  storedEntries.set('local_visits_c2', '[{');
  await importAllLocalData({ visits: [moved, { ...moved, content: '重复' }] });
  expect(await getLocalVisits('c1')).toEqual([]);
  for (const list of [await getLocalVisits('c2'), await readLocalVisits()])
    expect(list).toMatchObject([{ content: '改' }]);
});

it.each(MODES)('%o run again completes an import that a failed write interrupted', async (importing) => {
  await fillPhone();
  const snapshot = await getAllLocalData();
  await takeNewPhone();
  await importing(snapshot);
  const unbroken = [await storedData(), await getLocalVisits('c1')];
  for (const place of [
    'local_visits_',
    'INTO visits',
    'INTO reminders',
    'photo_records',
    'local_appointments',
  ]) {
    await takeNewPhone();
    keyValueFaults.fail = (operation, key) => operation === 'set' && key.includes(place);
    sqliteFaults.fail = (sql) => sql.includes(place);
    await expect(importing(snapshot)).rejects.toThrow();
    keyValueFaults.fail = sqliteFaults.fail = null;
    await importing(snapshot);
    expect([await storedData(), await getLocalVisits('c1')]).toEqual(unbroken);
  }
});

it.each([
  'local_visits_c1',
  'photo_records',
  'local_messages',
  'local_appointments',
  'outcall_followups_cache',
])('merging and appending fail while %s is unreadable, but a full restore overwrites it', async (key) => {
  await fillPhone();
  const snapshot = { ...(await getAllLocalData()), messages: [{ id: 'm' }] };
  await takeNewPhone();
  storedEntries.set(key, '[{');
  for (const importing of [mergeLocalData, appendLocalData])
    await expect(importing(snapshot)).rejects.toThrow();
  expect([storedEntries.get(key), await readLocalCustomersRaw()]).toEqual(['[{', []]);
  await importAllLocalData(snapshot);
  expect(JSON.parse(storedEntries.get(key)!)).toHaveLength(1);
});

it('a full restore removes visits added since the backup', async () => {
  await fillPhone();
  const backup = structuredClone(await getAllLocalData());
  await addLocalVisit('c1', { id: 'v2', visitType: '电话拜访', content: '后来' });
  await importAllLocalData(backup);
  expect((await getLocalVisits('c1')).map(({ id }) => id)).toEqual(['v1']);
});

it("a backup names unreadable stores, and restoring it doesn't empty them", async () => {
  await fillPhone();
  sqliteFaults.fail = (sql) => sql.includes('FROM reminders');
  const [snapshot, text] = [await getAllLocalData(), await exportToJSON()];
  expect(Object.keys(snapshot).slice(-4)).toEqual(['timestamp', 'leadFollowups', 'appointments', 'unread']);
  expect(snapshot).toMatchObject({ reminders: [], unread: ['reminders'] });
  sqliteFaults.fail = (sql) => sql.includes('FROM visits');
  await expect(getAllLocalData()).rejects.toThrow();
  sqliteFaults.fail = null;
  await importAllLocalData(snapshot);
  await importFromJSON(text);
  expect(await readReminders()).toHaveLength(1);
});

it.each([
  { visits: {} },
  { messages: [null] },
  { visits: [{ content: '' }] },
  { visits: [{ id: 'v', content: {} }] },
  { fuelDrivers: [{ id: 'd' }] },
  { reminders: [reminder('r', { content: null })] },
  { customerFiles: [{ customerId: 'c', kind: '../x', files: [] }] },
])('rejects the damaged backup %j before writing anything', async (bad) => {
  const data = { customers: [{ id: 'a' }], ...bad } as BackupData;
  for (const importing of MODES) await expect(importing(data)).rejects.toThrow('备份文件已损坏');
  expect(await readLocalCustomersRaw()).toEqual([]);
});

it("an import keeps only this phone's calendar links, and schedules alarms for its reminders", async () => {
  await fillPhone();
  const synced = { calendar_event_id: '42', calendar_sync_status: 'synced' };
  await importAllLocalData({ reminders: [reminder('r1', synced), reminder('r2', synced)] });
  expect(await readReminders()).toMatchObject([
    synced,
    { calendar_event_id: null, calendar_sync_status: 'not_synced' },
  ]);
  expect((await notifications.scheduled()).map(({ id }) => id).join()).toContain('r2');
});

it("an import updates the phone's calendar, but never the user's own events", async () => {
  const event = { title: '', notes: '', startAt: new Date(), endAt: new Date(), timeZone: '', alarms: [] };
  const write = () => calendar.createEvent('1', event as never);
  const [kept, moved, gone, ring, shifted, foreign] = [
    await write(),
    await write(),
    await write(),
    await write(),
    await write(),
    await write(),
  ];
  const plan = { follow_up_date: '2099-01-01', follow_up_time: '10:00', updatedAt: TIME };
  const customer = (id: string, more = {}) => ({ id, shop_sign_name: id, ...plan, ...more });
  await importAllLocalData({
    customers: ['kept', 'moved', 'gone'].map((id) => customer(id)),
    reminders: [reminder('r'), reminder('s')],
  });
  for (const [id, eventId] of Object.entries({ kept, moved, gone })) await markCalendarSynced(id, eventId);
  for (const [id, calendar_event_id] of Object.entries({ r: ring, s: shifted }))
    await updateLocalReminder(id, { calendar_event_id, calendar_sync_status: 'synced' });

  const later = { updatedAt: LATER, calendar_event_id: foreign };
  const followUp = { follow_up_date: '2099-02-02' };
  await mergeLocalData({
    customers: [customer('kept', later), customer('moved', { ...later, ...followUp })],
    reminders: [{ ...reminder('s'), appointment_date: '2099-02-02', updated_at: LATER }],
  });
  expect(await readLocalCustomersRaw()).toMatchObject([
    { id: 'kept', calendar_event_id: null },
    { id: 'moved' },
    { id: 'gone' },
  ]);
  expect([...calendarBook.events.keys()]).toEqual([kept, gone, ring, foreign, expect.any(String)]);
  expect([...calendarBook.events.values()].at(-1)?.title).toContain('moved');

  await importAllLocalData({ customers: [customer('new')], reminders: [] });
  expect([...calendarBook.events.keys()]).toEqual([foreign]);
});

it('merging a backup creates no calendar event for a reminder completed since', async () => {
  permissionStates.set('calendar', 'granted');
  const backup = {
    reminders: [reminder('r', { calendar_event_id: '42', calendar_sync_status: 'synced' })],
  };
  await importAllLocalData({ reminders: [reminder('r')] });
  await updateLocalReminderStatus('r', 'completed');
  const restoreEvents = await prepareEventRestore();
  await mergeLocalData(backup);
  await restoreEvents(backup);
  expect(calendarBook.events.size).toBe(0);
});

it("drops file addresses that point to the app's private data", async () => {
  const kept = [
    'file:///documents/photos/a.jpg',
    'file:///cache/b.jpg',
    '/uploads/c.jpg',
    'https://a/documents/',
  ];
  const hostile = [
    'file:///documents/SQLite/app.db',
    'FILE:/cache/%2e%2e/documents/x',
    '/uploads/../documents/x',
    'file:///documents/x?/../photos/a.jpg',
  ];
  await appendLocalData({
    customers: [
      { id: 'a', shop_sign_image: hostile[0], site_photos: [...hostile, { uri: hostile[1] }, ...kept] },
    ],
  });
  expect(await readLocalCustomersRaw()).toEqual([{ id: 'a', shop_sign_image: '', site_photos: kept }]);
  const onPhone = (address: string) => isPrivateAddress(address, 'file:///data/user/0/com.app/files/');
  expect(
    ['/data/data/com.app/shared_prefs/a', 'content://com.app.files/a', 'file:///sdcard/a'].map(onPhone),
  ).toEqual([true, true, false]);
});

it.each([mergeLocalData, appendLocalData])(
  '%o keeps records that are saved while it runs',
  async (importing) => {
    await fillPhone();
    const customerFiles = [{ customerId: 'c1', kind: 'bill', files: [{ id: 'old' }] }];
    const backup = { ...(await getAllLocalData()), customerFiles };
    await takeNewPhone();
    const { set } = keyValue;
    // By the first write, which is that of the customers, everything has been read.
    vi.spyOn(keyValue, 'set').mockImplementationOnce(async (key, text) => {
      await storeEntry('c1', { id: 'v2', customerId: 'c1' }, null);
      await addLocalOutcallCustomer({ id: 'l2', name: '新线索', phone: '13700137000' });
      await saveCachedFollowup({ id: 'f2', customer_id: 'l2', content: '新跟进' });
      await saveCustomerBills('c1', [{ id: 'new' } as never]);
      await set(key, text);
    });
    await importing(backup);
    const { visits, outcallCustomers, leadFollowups } = await getAllLocalData();
    const lists = [
      visits,
      await getLocalVisits('c1'),
      outcallCustomers,
      leadFollowups,
      await getCustomerBills('c1'),
    ];
    expect(lists.map((list) => list?.length)).toEqual([2, 2, 2, 2, 2]);
  },
);

describe("encrypted values that this phone can't decrypt", () => {
  const sealed = (mark: string) => `enc:v1:${mark.repeat(24)}:${mark.repeat(40)}`;
  const customer = { id: 'a', shop_sign_name: '昆仑饭店', updatedAt: LATER, phone: sealed('1') };
  const visit = { id: 'v', customer_id: 'a', updated_at: LATER, address: sealed('2') };
  const backup = {
    customers: [{ ...customer, shop_sign_name: '旧名', updatedAt: TIME, phone: '13800138000' }],
    visits: [{ ...visit, updated_at: TIME, address: '解放北路 1 号' }],
  };

  it.each([
    [mergeLocalData, '昆仑饭店'],
    [appendLocalData, '昆仑饭店'],
    [importAllLocalData, '旧名'],
  ])('are replaced with readable ones by %o, whichever record is newer', async (restore, name) => {
    await importAllLocalData({ customers: [customer], visits: [visit] });
    const stats = await restore(backup);
    if (stats) expect(stats).toEqual({ added: 0, updated: 2, unchanged: 0, total: 2 });
    expect(await readLocalCustomersRaw()).toMatchObject([{ shop_sign_name: name, phone: '13800138000' }]);
    expect(await getLocalVisits('a')).toMatchObject([{ address: '解放北路 1 号' }]);
  });

  it.each(MODES)('never replace readable ones in %o', async (restore) => {
    await importAllLocalData(backup);
    await restore({ customers: [customer], visits: [visit] });
    expect(await readLocalCustomersRaw()).toMatchObject([{ phone: '13800138000' }]);
    expect(await getLocalVisits('a')).toMatchObject([{ address: '解放北路 1 号' }]);
  });
});
