import { people } from '~server/company/seed/people';
import { png } from '~server/shared/png';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';

import { todayKey } from '@/core/lib/dateKeys';
import { setAppMode } from '@/core/session/connectionMode';
import { userInfo } from '@/core/session/signedIn';
import { resetMemoryCaches } from '@/core/storage/memoryCaches';
import { companyForTests, eventually, signInOnPhone } from '@/core/testing';
import { storedEntries } from '@/platform/keyValue/index.node';
import {
  cacheFolder,
  documentFolder,
  fileFaults,
  listFolder,
  readText,
  writeBytes,
  writeText,
} from '@/platform/fileSystem/index.node';
import {
  addFuelDriver,
  addFuelRecord,
  getFuelSettings,
  readFuelRecords,
  saveFuelRecords,
  updateFuelRecord,
} from '@/records/driving';

import { TripDetail } from './detail/TripDetail';
import { DriverEditor } from './entry/DriverEditor';
import { TripEntry } from './entry/TripEntry';
import { loadHistory } from './history/items';
import { formatValue, summaryLine } from './history/wording';
import { TripList } from './list/TripList';
import { SettingsEditor } from './settings/SettingsEditor';
import { messagesForTests, setToday, trip } from './testing';
import type { TripForm } from './trip/tripForm';

const company = await companyForTests();
const said = messagesForTests();

async function openList() {
  const list = new TripList();
  await list.load();
  return list;
}

async function openTrip(id: string) {
  const detail = new TripDetail(id, true);
  await detail.load();
  return detail;
}

// A save starts a load that isn't awaited. Loading once more lets it finish within its own test.
afterEach(async () => void (await openList()));

const stored = async () => (await readFuelRecords())[0]!;

describe('offline', () => {
  beforeEach(() => setAppMode('offline'));

  async function picked(content: string) {
    await writeText(cacheFolder + content, content);
    return cacheFolder + content;
  }

  it('a new trip counts as begun once the user has typed something, even just the destination', async () => {
    const entry = new TripEntry(await openList());
    await entry.presetDriver();
    expect(entry.hasInput).toBe(false);
    entry.edit({ businessTrip: true, destination: '莎车' });
    expect(entry.hasInput).toBe(true);
  });

  it('adds only one driver and one trip on a double tap, and the form follows driver changes', async () => {
    const list = await openList();
    const entry = new TripEntry(list);
    const editor = new DriverEditor(list, entry);
    editor.type(' 艾力 ');
    await Promise.all([editor.handleAddDriver(), editor.handleAddDriver()]);
    const [driver, ...others] = list.current().drivers!;
    expect(others).toEqual([]);
    editor.type('艾力');
    await editor.handleAddDriver();
    expect(editor.current().error).toBe('已存在同名驾驶员');

    editor.open(driver!);
    editor.type('艾力江');
    await editor.handleEditDriver();
    entry.edit({ mileage: '100' });
    await Promise.all([entry.handleAddRecord(), entry.handleAddRecord()]);
    expect(await readFuelRecords()).toMatchObject([
      { driver_id: driver!.id, driver_name: '艾力江', fuel_cost: 60 },
    ]);

    void entry.presetDriver();
    editor.handleDeleteDriver(driver!.id);
    await eventually(() => expect(entry.current().form).toMatchObject({ driver: '', mileage: '' }));
  });

  it('keeps text typed during a save, and the next save adds it to the same trip', async () => {
    const entry = new TripEntry(await openList());
    const typingMeanwhile = (saving: Promise<void>, form: TripEntry | TripDetail, note: string) => {
      form.edit({ note });
      return saving;
    };
    entry.edit({ driver: '艾力', mileage: '100' });
    await typingMeanwhile(entry.handleAddRecord(), entry, '下乡');
    expect(entry.current()).toMatchObject({ isOpen: true, form: { note: '下乡' } });
    await entry.handleAddRecord();
    expect(await readFuelRecords()).toMatchObject([{ note: '下乡' }]);

    const detail = await openTrip((await stored()).id);
    await typingMeanwhile(detail.handleSave(), detail, '送货');
    await detail.load();
    expect(detail.current()).toMatchObject({ isEditing: true, form: { note: '送货' } });

    // If the user closes the sheet instead, the next save adds a new trip.
    entry.edit({ driver: '艾力', mileage: '7' });
    await typingMeanwhile(entry.handleAddRecord(), entry, '不要了');
    const changing = entry.handleAddRecord();
    entry.close();
    await changing;
    entry.edit({ driver: '艾力', mileage: '8' });
    await entry.handleAddRecord();
    expect(await readFuelRecords()).toHaveLength(3);
  });

  it('dates a new trip by the day it was started, even if the screen was open overnight', async () => {
    setToday('2026-03-04');
    const entry = new TripEntry(await openList());
    setToday('2026-03-05');
    entry.open();
    expect(entry.current().form.record_date).toBe('2026-03-05');
    entry.edit({ mileage: '100' });
    setToday('2026-03-06');
    entry.open();
    expect(entry.current().form.record_date).toBe('2026-03-05');
  });

  it('keeps the chosen driver of a trip that the user has begun', async () => {
    const { id } = await addFuelDriver('王磊');
    await userInfo.write(JSON.stringify({ id }));
    const entry = new TripEntry(await openList());
    entry.open();
    expect(entry.current().form.driver).toBe('王磊');
    entry.edit({ driver: '艾力', destination: '莎车' });
    entry.close();
    entry.open();
    expect(entry.current().form.driver).toBe('艾力');
  });

  it('never overwrites a stored receipt or writes outside the photo folder', async () => {
    await saveFuelRecords([trip({ id: '../x', business_trip: true })]);
    const detail = await openTrip('../x');
    detail.edit({ tollPhotoUris: [await picked('one'), await picked('two')] });
    await detail.handleSave();
    detail.handleEnterEdit();
    detail.edit({ tollPhotoUris: [detail.current().form.tollPhotoUris[1]!, await picked('three')] });
    await detail.handleSave();

    const receipts = (await stored()).toll_photos!;
    expect(await Promise.all(receipts.map(readText))).toEqual(['two', 'three']);
    expect(receipts[1]).toBe(`${documentFolder}photos/photo_fuel_toll____x_2.jpg`);
  });

  it("stores neither the trip nor any photo copies when a photo can't be saved", async () => {
    const entry = new TripEntry(await openList());
    const tollPhotoUris = [await picked('one'), await picked('two')];
    entry.edit({ driver: '艾力', mileage: '100', businessTrip: true, tollPhotoUris });
    let copies = 0;
    fileFaults.fail = (operation, uri) =>
      operation === 'write' && uri.startsWith(documentFolder) && ++copies > 1;
    await entry.handleAddRecord();
    fileFaults.fail = null;
    expect(said).toEqual(['错误 / 照片未能保存，请重试']);
    expect(await readFuelRecords()).toEqual([]);
    expect(await listFolder(`${documentFolder}photos/`)).toEqual([]);
    await entry.handleAddRecord();
    expect(await Promise.all((await stored()).toll_photos!.map(readText))).toEqual(['one', 'two']);
  });

  it('recalculates the cost of a trip only when something it depends on changes', async () => {
    await saveFuelRecords([trip({ fuel_cost: 500, per_person_cost: 250 })]);
    const costAfter = async (changes: Partial<TripForm>) => {
      const detail = await openTrip('a');
      detail.edit(changes);
      await detail.handleSave();
      return (await stored()).fuel_cost;
    };
    expect(await costAfter({ note: '下乡' })).toBe(500);
    expect(await costAfter({ mileage: '200' })).toBe(120);
  });

  it("an edit keeps the trip's driver until the user clears it, and a reload keeps typed text", async () => {
    await saveFuelRecords([trip({ driver_id: 'gone' })]);
    const detail = await openTrip('a');
    detail.edit({ note: ' 下乡 ' });
    await detail.load();
    await detail.handleSave();
    expect(await stored()).toMatchObject({ note: '下乡', driver_id: 'gone', driver_name: '艾力' });

    detail.handleEnterEdit();
    detail.edit({ driver: '', driver_user_id: '' });
    await detail.handleSave();
    expect(await stored()).toMatchObject({ driver_id: 'default', driver_name: '' });
    expect(detail.current().form.driver).toBe('');
  });
});

describe('with the backend', () => {
  beforeEach(async () => {
    company.db.run('DELETE FROM driving_records');
    company.db.run('DELETE FROM driving_history');
    await setAppMode('network');
    await signInOnPhone(company, people.wangLei);
  });

  it('shows cached trips and settings when the backend fails, but only to the same account', async () => {
    await company.as(people.admin).put('/api/v1/fuel-cost/settings', { ev_price: 0.9 });
    await addFuelRecord(trip());
    await openList();
    await eventually(() =>
      expect(storedEntries.get('api_cache_fuel_cost_records')).toContain('"ev_price":0.9'),
    );
    resetMemoryCaches();
    company.faults.refuse(/fuel-cost/);
    expect((await openList()).current()).toMatchObject({
      records: [{ mileage: 100 }],
      settings: { ev_price: 0.9 },
      isWhole: false,
    });

    await signInOnPhone(company, people.sunTao);
    expect((await openList()).current().records).toBeNull();
  });

  it('shows a trip that was saved while the list was loading', async () => {
    const list = new TripList();
    const release = company.faults.hold(/drivers/);
    const loading = list.load();
    await eventually(() => expect(company.requests.at(-1)?.path).toMatch(/records/));
    const entry = new TripEntry(list);
    entry.edit({ driver: '艾力', mileage: '100' });
    await entry.handleAddRecord();
    release();
    await loading;
    await eventually(() => expect(list.current()).toMatchObject({ records: [{ mileage: 100 }] }));
  });

  it('reports that there are no drivers only when the backend has said so', async () => {
    const { id } = await addFuelRecord(trip());
    company.faults.refuse(/drivers/);
    const screens = [await openList(), await openTrip(id)];
    expect(screens.map((screen) => screen.current().drivers)).toEqual([null, null]);
    company.faults.clear();
    company.faults.answer('GET /api/v1/fuel-cost/drivers', 200, { code: 200, data: [] });
    for (const screen of screens) await screen.load();
    expect(screens.map((screen) => screen.current().drivers)).toEqual([[], []]);
  });

  it('never preselects a driver of another group', async () => {
    await signInOnPhone(company, people.chenGang);
    const entry = new TripEntry(await openList());
    await entry.presetDriver();
    entry.edit({ mileage: '33' });
    await entry.handleAddRecord();
    expect(said).toEqual(['错误 / 请选择驾驶员']);
  });

  it('adds a driver only once when the response to the first attempt was lost', async () => {
    const list = await openList();
    const editor = new DriverEditor(list, new TripEntry(list));
    editor.type('古丽');
    company.faults.dropAnswer('POST /api/v1/fuel-cost/drivers', 1);
    await editor.handleAddDriver();
    await editor.handleAddDriver();
    expect(list.current().drivers?.filter(({ name }) => name === '古丽')).toHaveLength(1);
  });

  it('opens a cached trip without waiting for the backend', async () => {
    const { id } = await addFuelRecord(trip());
    await openList();
    const release = company.faults.hold(/fuel-cost/);
    const detail = new TripDetail(id, false);
    const loading = detail.load();
    await eventually(() => expect(detail.current().form.mileage).toBe('100'));
    release();
    await loading;
  });

  it("saves typed settings, never defaults over the company's, and only for administrators", async () => {
    await company.as(people.admin).put('/api/v1/fuel-cost/settings', { fuel_price: 9 });
    const refused = new SettingsEditor(await openList());
    refused.open();
    await refused.handleSaveSettings();
    expect(refused.current().isOpen).toBe(true);

    await signInOnPhone(company, people.admin);
    company.faults.answer('GET /api/v1/fuel-cost/settings', 500, { code: 500 });
    const editor = new SettingsEditor(await openList());
    company.faults.clear();
    editor.type('split_count', '3');
    await editor.handleSaveSettings();
    await editor.handleSaveSettings();
    expect(said).toEqual([
      '错误 / 只有管理员可以修改油费设置',
      '加载失败',
      '错误 / 保存设置失败',
      '成功 / 设置已保存',
    ]);
    expect(await getFuelSettings()).toMatchObject({ fuel_price: 9, split_count: 3 });
  });

  it('keeps a trip and its photo after failures, and uploads the photo once with the next save', async () => {
    const photoUri = `${cacheFolder}meter.png`;
    await writeBytes(
      photoUri,
      png(4, 4, () => [0, 0, 0, 255]),
    );
    const entry = new TripEntry(await openList());
    entry.edit({ driver: '艾力', mileage: '12', photoUri });
    company.faults.refuse(/upload/);
    company.faults.answer('POST /api/v1/fuel-cost/records', 500, {}, 1);
    await entry.handleAddRecord();
    await entry.handleAddRecord();
    expect(said).toEqual(['错误 / 保存记录失败', expect.stringMatching(/^照片上传失败 \/ 记录已保存/)]);
    company.faults.clear();

    const { id, photo_local_uri } = await stored();
    await (await openTrip(id)).handleSave();
    const { photo_uri } = await stored();
    expect(photo_uri).toMatch(/^\/uploads/);
    await (await openTrip(id)).handleSave();
    expect(await stored()).toMatchObject({ photo_uri, photo_local_uri });

    await signInOnPhone(company, people.kashgarOwner);
    expect((await openList()).current().records).toMatchObject([{ photo_uri }]);
  });

  it('stores a receipt only once when the response to its first save was lost', async () => {
    const receipt = `${cacheFolder}toll.png`;
    await writeBytes(
      receipt,
      png(4, 4, () => [0, 0, 0, 255]),
    );
    const { id } = await addFuelRecord(trip({ business_trip: true }));
    const detail = await openTrip(id);
    detail.edit({ tollPhotoUris: [receipt] });
    company.faults.dropAnswer('PUT /api/v1/fuel-cost/records', 1);
    await detail.handleSave();
    await detail.load();
    await detail.handleSave();
    expect(said).toEqual(['保存失败，请重试', '保存成功']);
    expect((await stored()).toll_photos).toEqual([expect.stringMatching(/^\/uploads/)]);
  });

  it("exports nothing while the company's rates can't be read", async () => {
    company.faults.answer('GET /api/v1/fuel-cost/settings', 500, { code: 500 });
    await (await openList()).exportTrips();
    expect(said).toEqual(['加载失败', '导出失败 / 导出失败，请稍后重试']);
  });

  it('recognises a saved trip after a lost response, but adds an identical return trip', async () => {
    const list = await openList();
    const entry = new TripEntry(list);
    const way = { driver: '艾力', mileage: '100' };
    entry.edit(way);
    company.faults.dropAnswer('POST /api/v1/fuel-cost/records', 1);
    await entry.handleAddRecord();
    await eventually(() => expect(said).toEqual(['错误 / 保存记录失败', '成功 / 记录已保存']));
    expect(entry.current().form.mileage).toBe('');
    entry.edit(way);
    await entry.handleAddRecord();
    expect(await readFuelRecords()).toHaveLength(2);

    // Changed before the list could be read again: the change goes to the same trip.
    await list.loadRecords();
    entry.edit(way);
    company.faults.dropAnswer('POST /api/v1/fuel-cost/records', 1);
    company.faults.refuse('GET /api/v1/fuel-cost/records');
    await entry.handleAddRecord();
    await eventually(() => expect(company.requests.at(-1)?.method).toBe('GET'));
    company.faults.clear();
    entry.edit({ note: '下乡' });
    await entry.handleAddRecord();
    expect((await readFuelRecords()).map(({ note }) => note).sort()).toEqual(['', '', '下乡']);
  });

  it('adds an identical return trip even if Android has ended the app since its save failed', async () => {
    const way = { driver: '艾力', mileage: '100' };
    const entry = new TripEntry(await openList());
    entry.edit(way);
    await entry.handleAddRecord();
    entry.edit(way);
    company.faults.refuse('POST /api/v1/fuel-cost/records', 1);
    await entry.handleAddRecord();
    const restarted = new TripEntry(await openList());
    restarted.input.edit(entry.input.current().form);
    await restarted.handleAddRecord();
    expect(await readFuelRecords()).toHaveLength(2);
  });

  /** Saves the trip, and returns what was kept because the user left the app during this request. */
  async function leaveDuring(request: string, entry: TripEntry, isLost = false) {
    company.requests.length = 0;
    const release = company.faults.hold(request);
    if (isLost) company.faults.refuse(request);
    const saving = entry.handleAddRecord();
    await eventually(() => expect(request).toContain(company.requests.at(-1)?.method));
    const kept = entry.input.current().form;
    release();
    await saving;
    company.faults.clear();
    return kept;
  }

  it('recognises a trip that arrived at the second attempt, just before Android ended the app', async () => {
    const path = '/api/v1/fuel-cost/records';
    const list = await openList();
    const entry = new TripEntry(list);
    entry.edit({ driver: '艾力', mileage: '100' });
    company.faults.refuse(`POST ${path}`, 1);
    await entry.handleAddRecord();
    await list.loadRecords();
    entry.edit({ note: '下乡' });
    const kept = await leaveDuring(`GET ${path}`, entry);
    const restarted = new TripEntry(await openList());
    restarted.input.edit(kept);
    expect(restarted.hasInput).toBe(false);
  });

  it("doesn't overwrite a trip with the next one after Android ended the app during a change", async () => {
    const path = '/api/v1/fuel-cost/records';
    const entry = new TripEntry(await openList());
    entry.edit({ driver: '艾力', mileage: '100' });
    company.faults.dropAnswer(`POST ${path}`);
    company.faults.refuse(`GET ${path}`);
    await entry.handleAddRecord();
    await eventually(() => expect(company.requests.at(-1)?.method).toBe('GET'));
    company.faults.clear();
    entry.edit({ note: '下乡' });
    const kept = await leaveDuring(`PUT ${path}`, entry, true);
    const list = await openList();
    const restarted = new TripEntry(list);
    restarted.input.edit(kept);
    await restarted.handleAddRecord();
    await list.loadRecords();
    restarted.edit({ driver: '艾力', mileage: '55' });
    await restarted.handleAddRecord();
    expect(await readFuelRecords()).toHaveLength(2);
  });

  it('adds an identical return trip after the outward trip was found again but could not be changed', async () => {
    const path = '/api/v1/fuel-cost/records';
    const way = { driver: '艾力', mileage: '100' };
    const entry = new TripEntry(await openList());
    entry.edit(way);
    company.faults.dropAnswer(`POST ${path}`, 1);
    company.faults.refuse(`GET ${path}`);
    await entry.handleAddRecord();
    await eventually(() => expect(company.requests.at(-1)?.method).toBe('GET'));
    company.faults.clear();
    company.faults.refuse(`PUT ${path}`, 1);
    await entry.handleAddRecord();
    entry.close();
    entry.edit(way);
    company.faults.refuse(`POST ${path}`, 1);
    await entry.handleAddRecord();
    await entry.handleAddRecord();
    expect(await readFuelRecords()).toHaveLength(2);
  });

  it('creates a trip only once when the responses to its save and to its change are lost', async () => {
    company.faults.refuse('GET /api/v1/fuel-cost/records');
    const entry = new TripEntry(await openList());
    entry.edit({ driver: '艾力', mileage: '100' });
    company.faults.dropAnswer('POST /api/v1/fuel-cost/records', 1);
    await entry.handleAddRecord();
    company.faults.clear();
    entry.edit({ note: '下乡' });
    company.faults.dropAnswer('PUT /api/v1/fuel-cost/records', 1);
    await entry.handleAddRecord();
    entry.edit({ note: '送货' });
    await entry.handleAddRecord();
    expect(await readFuelRecords()).toMatchObject([{ note: '送货' }]);
  });

  it("doesn't mistake a colleague's identical trip for one that never arrived", async () => {
    await signInOnPhone(company, people.kashgarOwner);
    const entry = new TripEntry(await openList());
    entry.edit({ driver: '艾力', mileage: '100' });
    for (const method of ['POST', 'GET']) company.faults.refuse(`${method} /api/v1/fuel-cost/records`, 1);
    await entry.handleAddRecord();
    const equal = trip({ driver_id: 'default', record_date: todayKey(), note: '' });
    await company.as(people.wangLei).post('/api/v1/fuel-cost/records', equal);
    entry.edit({ note: '我的' });
    await entry.handleAddRecord();
    expect((await readFuelRecords()).map(({ note }) => note || '她的').sort()).toEqual(['她的', '我的']);
  });

  it('sends a refused trip again without touching an identical one added meanwhile', async () => {
    const entry = new TripEntry(await openList());
    entry.edit({ driver: '艾力', mileage: '100' });
    company.faults.answer('POST /api/v1/fuel-cost/records', 400, { code: 400, msg: '日期无效' }, 1);
    await entry.handleAddRecord();
    await addFuelRecord(trip({ driver_id: 'default', record_date: todayKey(), note: '' }));
    await entry.handleAddRecord();
    expect(await readFuelRecords()).toHaveLength(2);
  });

  it('an edit keeps newer changes to the trip made elsewhere, and an open form shows them', async () => {
    const { id } = await addFuelRecord(trip());
    const detail = await openTrip(id);
    await updateFuelRecord(id, { mileage: 120, destination: '莎车' });
    detail.edit({ note: '下乡', vehicle_type: 'ev' });
    await detail.handleSave();
    expect(await stored()).toMatchObject({ mileage: 120, destination: '莎车', note: '下乡' });

    detail.handleEnterEdit();
    detail.edit({ note: '送货' });
    await updateFuelRecord(id, { mileage: 150 });
    await detail.load();
    expect(detail.current().form).toMatchObject({ mileage: '150', note: '送货' });
  });

  it("the history shows the backend's changes with people's names", async () => {
    const { id } = await addFuelRecord(trip());
    await updateFuelRecord(id, { mileage: 200 });
    const { items, isCut } = await loadHistory();
    expect(items.map((item) => `${item.changed_by} ${summaryLine(item)}`)).toEqual([
      expect.stringMatching(/^王磊 编辑了 .*里程: 100 → 200/),
      '王磊 创建了 一条记录',
    ]);
    expect(formatValue(items[0]!.old_value)).toContain('里程: 100km');
    expect(isCut).toBe(false);
    const detail = await openTrip(id);
    await detail.loadChanges();
    expect(detail.current().netHistory?.changes).toHaveLength(2);
    detail.edit({ note: '下乡' });
    await detail.handleSave();
    await eventually(() => expect(detail.current().netHistory?.changes).toHaveLength(3));
  });

  it('the history still lists each trip when the backend refuses its changes', async () => {
    await addFuelRecord(trip());
    company.faults.answer('GET /api/v1/fuel-cost/history', 403, { code: 403 });
    expect((await loadHistory()).items).toMatchObject([{ action: 'create', changed_by: '王磊' }]);
  });

  it("doesn't open a trip that was deleted after the list was loaded", async () => {
    const { id } = await addFuelRecord(trip());
    await openList();
    company.db.run('DELETE FROM driving_records');
    expect((await openTrip(id)).current()).toMatchObject({ record: null, isLoading: false });
  });

  it('confirms a deletion on the second attempt when the first response was lost', async () => {
    const { id } = await addFuelRecord(trip());
    const list = await openList();
    company.faults.dropAnswer('DELETE', 1);
    list.handleDeleteRecord(id);
    await list.confirmDelete();
    await list.confirmDelete();
    expect(said).toEqual(['错误 / 删除记录失败', '成功 / 记录已删除']);
  });

  it('says that a deletion awaits approval, and keeps the trip', async () => {
    company.setSetting('fuel_delete_approval', true);
    const { id } = await addFuelRecord(trip());
    const list = await openList();
    list.handleDeleteRecord(id);
    await list.confirmDelete();
    expect(list.current()).toMatchObject({ pendingDelete: id, records: [{ id }] });
    const detail = await openTrip(id);
    detail.handleDelete();
    await eventually(() => expect(detail.current().deletion).toBeNull());
    expect(said).toEqual(['错误 / 删除申请已提交，等待管理员审批', '删除申请已提交，等待管理员审批']);
  });
});
