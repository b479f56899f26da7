import { people } from '~server/company/seed/people';
import { beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';

import { setAppMode } from '@/core/session/connectionMode';
import { companyForTests, signInOnPhone } from '@/core/testing';
import { getLocalMessages } from '@/features/reminders';
import { calendarBook } from '@/platform/calendar/index.node';
import { documentDialog } from '@/platform/documentPicker/index.node';
import {
  cacheFolder,
  documentFolder,
  downloadsFolder,
  fileFaults,
  listFolder,
  readBytes,
  readText,
  removeFile,
  writeText,
} from '@/platform/fileSystem/index.node';
import { storedEntries } from '@/platform/keyValue/index.node';
import { permissionAnswers, permissionStates } from '@/platform/permissions/index.node';
import { shareSheet } from '@/platform/share/index.node';
import { sqliteFaults } from '@/platform/sqlite/index.node';
import {
  addLocalCustomer,
  addLocalVisit,
  getLocalCustomers,
  getLocalVisits,
  readCustomer,
  readLocalCustomersRaw,
  saveDraftCustomer,
  updateLocalCustomer,
} from '@/records/customers';
import type { Lead } from '@/records/base/leadTypes';
import type { CustomerFile } from '@/records/base/types';
import {
  addLocalOutcallCustomer,
  deleteLocalOutcallCustomer,
  getCachedFollowups,
  readLead,
  readLocalOutcallCustomers,
  saveCachedFollowup,
  saveLocalAppointments,
  updateLocalOutcallCustomer,
} from '@/records/leads';
import { getPhotoRecords } from '@/records/photos';
import { markCalendarSynced } from '@/records/reminders';
import { type DialogRequest, registerDialogListener } from '@/ui/dialogs';

import { getAllLocalData } from '../../data/collecting';
import { appendLocalData, importAllLocalData, mergeLocalData } from '../../data/importing';
import { clearBackupHistory, getBackupHistory } from '../../logs/history';
import { archiveOf, fileOf, fillPhone, pickedFile, reminder, takeNewPhone, TIME } from '../../testing';
import { DataScreen } from '../DataScreen';
import { handleReshareRecord } from './historyFlows';
import { handleExport, handleImport } from './jsonFlows';
import { handleExportPhotosOnly, handleImportPhotosOnly } from './photoFlows';
import { handleExportZIP, handleImportZIP } from './zipFlows';

const company = await companyForTests();

let screen: DataScreen;
let dialog: DialogRequest;
const said = () => `${dialog.title}: ${dialog.message}`;
const press = async (text: string) => dialog.buttons!.find((button) => button.text === text)!.onPress!();

async function willPick(content: Uint8Array | string, name = 'picked.zip') {
  documentDialog.picks = [{ uri: await pickedFile(content), name, type: 'application/zip', size: 0 }];
}

beforeEach(() => {
  dialog = {};
  registerDialogListener((request) => (dialog = request));
  screen = new DataScreen({
    showWarning: async (title, message) => Boolean((dialog = { title, message })),
    showConfirm: async () => true,
  });
});

describe('in the offline edition', () => {
  beforeEach(fillPhone);

  it('a double tap makes one backup, which can be shared again until its file is deleted', async () => {
    await Promise.all([handleExport(screen), handleExport(screen)]);
    // Two photos, the odometer with a receipt, a bill and a contract.
    expect(said()).toContain('6 个照片或附件不在此文件中，请另用「导出ZIP（含照片）」备份');
    const { history } = screen.current();
    expect(history).toMatchObject([{ totalRecords: 9, recordCount: { sitePhotos: 3, electricityBills: 1 } }]);
    expect(storedEntries.has('@last_backup_time')).toBe(true);
    await handleReshareRecord(history[0]!);
    expect(shareSheet.shared.map(({ title }) => title)).toEqual(['导出数据', '分享备份文件']);
    await removeFile(history[0]!.localFilePath!);
    await handleReshareRecord(history[0]!);
    expect(dialog.title).toBe('文件不存在');
  });

  it('reports what a backup lacks, and shares it if the download folder is not accessible', async () => {
    permissionStates.set('storage', 'denied');
    sqliteFaults.fail = (sql) => sql.includes('FROM reminders');
    await removeFile(`${documentFolder}photos/toll.jpg`);
    await handleExportZIP(screen);
    expect(said()).toMatch(/^导出成功: .*\n\n未能备份：提醒\n1 个照片或附件未能备份$/);
    expect(storedEntries.has('@last_backup_time')).toBe(false);
    expect((await getLocalMessages())[0]?.content).toBe('已导出客户 1 条');
    await expect
      .poll(() => shareSheet.shared[0]?.uri)
      .toContain(`${documentFolder}数据备份/数据备份（含照片）_`);
  });

  it("a second ZIP backup in the same minute doesn't overwrite the first", async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    await handleExportZIP(screen);
    await handleExportZIP(screen);
    expect(await listFolder(`${downloadsFolder}数据备份/`)).toHaveLength(2);
    expect(said()).toMatch(/_\d{4}_2\.zip\n/);
  });

  it("keeps only the three newest backups in the app's own folders", async () => {
    vi.useFakeTimers({ toFake: ['Date'] });
    onTestFinished(() => void vi.useRealTimers());
    const daysIn = async (folder: string) =>
      (await listFolder(folder)).map((name) => /202603(..)/.exec(name)![1]).sort();
    const backUp = async (day: string) => {
      vi.setSystemTime(`2026-03-${day}T12:00:00`);
      await handleExport(screen);
      await handleExportZIP(screen);
    };
    const [json, zip] = [`${documentFolder}backups/`, `${documentFolder}数据备份/`];
    // The app was ended while it wrote this backup.
    vi.setSystemTime('2026-03-01T12:00:00');
    await writeText(`${zip}数据备份（含照片）_20260301_1200.zip.part`, '');
    for (const day of ['02', '03', '04', '05']) await backUp(day);
    expect(await daysIn(`${downloadsFolder}数据备份/`)).toEqual(['02', '03', '04', '05']);
    permissionStates.set('storage', 'denied');
    for (const day of ['08', '15', '22', '29']) await backUp(day);
    for (const folder of [json, zip]) expect(await daysIn(folder)).toEqual(['15', '22', '29']);
    await handleReshareRecord(screen.current().history.at(-1)!);
    expect(said()).toBe('文件不存在: 该备份文件已被删除，无法重新分享');

    fileFaults.fail = (operation) => operation === 'write';
    await backUp('30');
    for (const folder of [json, zip]) expect(await daysIn(folder)).toEqual(['15', '22', '29']);
    // While the phone's clock was wrong, backups seemed newer than they are.
    fileFaults.fail = null;
    await backUp('10');
    for (const folder of [json, zip]) expect(await daysIn(folder)).toEqual(['10', '22', '29']);
  });

  it.each([handleExport, handleExportZIP, handleExportPhotosOnly])(
    '%o leaves no file behind when the disk is full',
    async (flow) => {
      let writes = 0;
      fileFaults.fail = (operation) => operation === 'write' && ++writes > 1;
      await flow(screen);
      expect(dialog.title).toBe('导出失败');
      expect(screen.current()).toMatchObject({ progress: null, history: [] });
      expect(await listFolder(documentFolder)).toEqual(['photos']);
    },
  );

  it.each([
    ['JSON', handleExport, handleImport],
    ['ZIP', handleExportZIP, handleImportZIP],
  ])(
    'a %s restore recreates the calendar events on another phone, without duplicates',
    async (_, backUp, restore) => {
      const plan = { status: '有意向', follow_up_date: '2099-01-03', follow_up_time: '15:00' };
      const inCalendar = await addLocalCustomer({ shop_sign_name: '天山超市', ...plan });
      await addLocalCustomer({ shop_sign_name: '没同步', ...plan });
      await markCalendarSynced(inCalendar.id, '43');
      await backUp(screen);
      if (backUp === handleExportZIP) await press('打开 / 分享');
      await expect.poll(() => shareSheet.shared.length).toBe(1);
      const backup = await readBytes(shareSheet.shared[0]!.uri);
      const restoreIn = async (mode: string, content = backup) => {
        await willPick(content);
        await restore(screen);
        await press(mode);
      };
      const days = () => [...calendarBook.events.values()].map(({ startAt }) => startAt.getDate()).sort();

      await takeNewPhone();
      permissionStates.set('calendar', 'denied');
      await restoreIn('智能模式（推荐）');
      expect(said()).toContain('2 个跟进和预约没有写入系统日历');
      permissionAnswers.set('calendar', 'granted');
      await restoreIn('智能模式（推荐）');
      expect(said()).not.toContain('系统日历');
      expect(days()).toEqual([1, 3]);

      // After the app was reinstalled, its calendar events are still there.
      const events = new Map(calendarBook.events);
      await takeNewPhone();
      calendarBook.events = events;
      for (const mode of ['跳过模式', '全覆盖模式']) await restoreIn(mode);
      expect(days()).toEqual([1, 3]);
    },
  );

  it('a ZIP backup includes the contract file of a draft', async () => {
    const contract = { id: '合同', file_uri: await fileOf('合同.jpg') } as CustomerFile;
    await saveDraftCustomer({ shop_sign_name: '草稿店', draft_contracts: [contract] });
    await handleExportZIP(screen);
    await press('打开 / 分享');
    await expect.poll(() => shareSheet.shared.length).toBe(1);
    const backup = await readBytes(shareSheet.shared[0]!.uri);
    await takeNewPhone();
    await willPick(backup);
    await handleImportZIP(screen);
    await press('智能模式（推荐）');
    const draft = (await readLocalCustomersRaw()).find(({ isDraft }) => isDraft)!;
    expect(await readText(draft.draft_contracts![0]!.file_uri)).toBe('合同.jpg');
  });

  it('a JSON backup includes pictures embedded in visits, even with line breaks in their data', async () => {
    const lines = 'data:image/png;base64,AAAA\nBBBB';
    await addLocalVisit('c1', { id: 'v2', images: [lines] });
    const before = (await getLocalVisits('c1')).map(({ images }) => images);
    await handleExport(screen);
    const backup = await readBytes(shareSheet.shared[0]!.uri);
    await takeNewPhone();
    await willPick(backup);
    await handleImport(screen);
    await press('智能模式（推荐）');
    expect((await getLocalVisits('c1')).map(({ images }) => images)).toEqual(before);
  });

  it('reports the follow-ups of an older backup that have no calendar event, but creates none', async () => {
    const plan = { status: '有意向', follow_up_date: '2099-01-03' };
    await willPick(JSON.stringify({ customers: [{ id: 'a', ...plan }, { id: 'b' }] }));
    await handleImport(screen);
    await press('智能模式（推荐）');
    expect(said()).toContain('1 个跟进和预约没有写入系统日历');
    expect(calendarBook.events.size).toBe(0);
  });

  const archive = archiveOf({ 'data.json': { version: '1', customers: [{}] }, 'other.txt': '' });
  const damaged = Buffer.from(archiveOf({ 'data.json': { version: '1', customers: [], a: 'intact' } }));
  damaged.write('broken', damaged.indexOf('intact'));

  it.each([
    ['nothing', ''],
    ['cut-off JSON', '{"customers":[{"id":"a"}'],
    ["another program's JSON", '{"name":"x"}'],
    ["another program's archive", archiveOf({ 'a.txt': 'a' })],
    ['a cut-off archive', archive.subarray(0, 90)],
    ['a customer without an id', archive],
    ['damaged data', damaged],
  ])('importing %s fails and changes nothing', async (_, content) => {
    const before = await readLocalCustomersRaw();
    const overwrite = () => handleImportZIP(screen).then(() => press('全覆盖模式'));
    for (const flow of [handleImport, handleImportPhotosOnly, overwrite]) {
      dialog = {};
      await willPick(content);
      await flow(screen);
      expect(dialog.title).toBe('导入失败');
      expect(await listFolder(cacheFolder)).toEqual([]);
    }
    expect(await readLocalCustomersRaw()).toEqual(before);
    expect(await listFolder(documentFolder)).toEqual(['photos']);
    expect(Object.values(screen.current().busy)).not.toContain(true);
  });
});

describe('in the network edition', () => {
  const signIn = (phone: string) => setAppMode('network').then(() => signInOnPhone(company, phone));

  it.each([handleExport, handleExportZIP])(
    '%o warns when only the latest photo records were backed up',
    async (flow) => {
      await signIn(people.wangLei);
      await flow(screen);
      expect(said()).not.toContain('拍照记录');
      const data = Array.from({ length: 1000 }, (_, index) => ({ id: `photo_${index}` }));
      company.faults.answer('GET /api/v1/photo-records', 200, { code: 200, data });
      await flow(screen);
      expect(said()).toContain('拍照记录只备份了最新的部分');
    },
  );

  it("hides an account's backup history from other accounts, which can't clear it either", async () => {
    await signIn(people.wangLei);
    await handleExport(screen);
    await signIn(people.liNa);
    expect(await getBackupHistory()).toEqual([]);
    await clearBackupHistory();
    await signIn(people.wangLei);
    expect(await getBackupHistory()).toHaveLength(1);
  });

  it('exports nothing when permission is denied or the backend fails', async () => {
    await signIn(people.liNa);
    await handleExportZIP(screen);
    expect(dialog.title).toBe('这个账号没开通导出权限');
    await handleExportPhotosOnly(screen);
    expect(said()).toBe('导出失败: 该账号没有导出权限');

    await signIn(people.wangLei);
    company.faults.refuse('POST /api/v1/stats/check-export', 1);
    await handleExport(screen);
    expect(said()).toBe('导出已关闭: 权限校验失败，请检查网络');
    company.faults.refuse('GET /api/v1/customers');
    await handleExport(screen);
    expect(said()).toBe('导出失败: 请重试');
    expect(await listFolder(documentFolder)).toEqual([]);
  });

  it("re-importing an account's own backup uploads only the new lead", async () => {
    await signIn(people.wangLei);
    await handleExport(screen);
    expect(said()).toMatch(/^导出成功: .*设备$/);
    const data = JSON.parse(Buffer.from(await readBytes(shareSheet.shared[0]!.uri)).toString());
    data.outcallCustomers.push({ id: 'outcall_new', name: '新线索', phone: '13712345678' });
    data.reminders.push(reminder('r'));
    await willPick(`\uFEFF${JSON.stringify(data)}`);
    company.requests.length = 0;
    await handleImport(screen);
    await press('智能模式（推荐）');
    const added = data.customers.length + data.visits.length + data.photoRecords.length + 1;
    expect(said()).toMatch(new RegExp(`新增：${added} 条\n更新：0 条.*未上传服务器$`, 's'));
    expect(
      company.requests.filter(({ method, path }) => method === 'POST' && path.includes('leads')),
    ).toHaveLength(1);
    expect(await readLocalOutcallCustomers()).toHaveLength(data.outcallCustomers.length);
    expect(await readLocalCustomersRaw()).toHaveLength(data.customers.length);
  });

  it("a full restore keeps a colleague's later changes to leads", async () => {
    await signIn(people.kashgarOwner);
    await handleExport(screen);
    const backup = await readBytes(shareSheet.shared[0]!.uri);
    const [lead] = await readLocalOutcallCustomers();
    await company.as(people.admin).put(`/api/v1/leads/${lead!.id}`, { remark: '周五签约' });
    await willPick(backup);
    await handleImport(screen);
    await press('全覆盖模式');
    expect(said()).toContain('数据已全覆盖导入');
    const { data } = await company.as(people.admin).get(`/api/v1/leads/${lead!.id}`);
    expect(data).toMatchObject({ remark: '周五签约' });
  });

  it.each(['this phone', 'another phone'])(
    'offline leads already uploaded by %s keep their later changes when imported again',
    async (phone) => {
      const lead = { id: `outcall_${phone}`, name: phone, phone: '1', created_at: TIME, updated_at: TIME };
      const followup = { id: phone, customer_id: lead.id, content: '老板不在', created_at: TIME };
      const backup = { outcallCustomers: [lead], leadFollowups: [followup] };
      const present = async () => (await readLocalOutcallCustomers()).filter(({ name }) => name === phone);
      await signIn(people.wangLei);
      if (phone === 'another phone')
        await company
          .as(people.wangLei)
          .post('/api/v1/leads', { ...lead, id: `pending_${lead.id}`, phone: '2' });
      else {
        await mergeLocalData(backup);
        await updateLocalOutcallCustomer((await present())[0]!.id, { phone: '2' });
        expect(await mergeLocalData(backup)).toMatchObject({ unchanged: 2 });
      }
      for (const restore of [importAllLocalData, mergeLocalData, appendLocalData]) await restore(backup);
      const [{ id }, ...others] = (await present()) as [Lead];
      expect([await readLead(id), others]).toMatchObject([{ lead: { phone: '2' } }, []]);
      expect(await getCachedFollowups(id)).toMatchObject([{ content: '老板不在' }]);
      // The user went on in the offline edition, too, and noted something there.
      const later = Date.parse('2099-01-01');
      const field_times = { '*': [Date.parse(TIME)], last_note: [later] };
      const newer = {
        ...lead,
        last_note: '周五签约',
        updated_at: new Date(later).toISOString(),
        field_times,
      };
      await mergeLocalData({ outcallCustomers: [newer] });
      expect((await readLead(id)).lead).toMatchObject({ phone: '2', last_note: '周五签约' });
    },
  );

  it("imports a colleague's leads with their follow-ups; importing them again undoes no edits", async () => {
    await signIn(people.wangLei);
    await addLocalOutcallCustomer({ name: '交接', phone: '1' });
    const handedOn = async () => (await readLocalOutcallCustomers()).filter(({ name }) => name === '交接');
    const [lead] = await handedOn();
    await saveCachedFollowup({ id: 'handed', customer_id: lead!.id, content: '月底再谈' });
    await saveLocalAppointments([
      { id: 'handed', customerId: lead!.id, appointmentDate: '2099-01-02' } as never,
    ]);
    const backup = structuredClone(await getAllLocalData());
    await signIn(people.aksuOwner);
    await appendLocalData(backup);
    const [{ id }] = (await handedOn()) as [Lead];
    expect(await getCachedFollowups(id)).toMatchObject([{ content: '月底再谈' }]);
    // A backup has the backend's ids, since the next colleague's phone doesn't know those of this one.
    expect(await getAllLocalData()).toMatchObject({
      leadFollowups: [{ customer_id: id }],
      appointments: [{ customerId: id }],
    });
    await updateLocalOutcallCustomer(id, { phone: '2' });
    await appendLocalData(backup);
    expect(await handedOn()).toMatchObject([{ id, phone: '2' }]);
    await deleteLocalOutcallCustomer(id);
    expect((await getAllLocalData()).leadFollowups).toBeUndefined();
  });

  it('keeps imported photos on the phone, for this account only, while uploads are disabled', async () => {
    await signIn(people.wangLei);
    company.setSetting('upload_camera', false);
    onTestFinished(() => company.setSetting('upload_camera', true));
    const entries = [{ zipName: 'a.jpg', photoRecordId: 'photo_1', address: '喀什' }];
    await willPick(archiveOf({ 'photos/a.jpg': 'a', 'photos_manifest.json': { entries } }));
    await handleImportPhotosOnly(screen);
    expect(said()).toContain('已还原 1 张照片到本机');
    const restored = async () => (await getPhotoRecords()).filter(({ id }) => id === 'photo_1').length;
    expect(await restored()).toBe(1);
    await signIn(people.liNa);
    expect(await restored()).toBe(0);
  });

  it('uploads the customers of an archive and lists them at once', async () => {
    await signIn(people.wangLei);
    const { length } = await getLocalCustomers();
    await willPick(archiveOf({ 'data.json': { customers: [{ shop_sign_name: '新月面粉厂' }] } }));
    await handleImportZIP(screen);
    await press('跳过（只补新）');
    expect(said()).toBe('导入完成: 共 1 条客户\n\n• 新增：1\n• 更新：0\n• 跳过：0\n• 失败：0');
    expect(await getLocalCustomers()).toHaveLength(length + 1);
  });

  it("merging an archive updates the user's own customer, not a colleague's identical one", async () => {
    const shop = { shopSignName: '新月粮油', contactPhone: '1' };
    for (const owner of [people.kashgarOwner, people.wangLei])
      await company.as(owner).post('/api/v1/customers', shop);
    await signIn(people.kashgarOwner);
    const customer = {
      id: 'c',
      created_at: TIME,
      shop_sign_name: shop.shopSignName,
      phone: '1',
      remark: '新',
    };
    await willPick(archiveOf({ 'data.json': { customers: [customer] } }));
    await handleImportZIP(screen);
    await press('合并（同名更新）');
    expect(said()).toContain('更新：1');
    const updated = (await getLocalCustomers()).filter(({ remark }) => remark === '新');
    expect(updated).toMatchObject([{ shop_sign_name: '新月粮油', ownerUserId: people.kashgarOwner }]);
  });

  it('uploads the branches of an offline archive once, even after a phone number was corrected', async () => {
    await signIn(people.wangLei);
    const customers = ['1', '2'].map((phone) => ({
      id: `local_${phone}`,
      createdAt: TIME,
      shop_sign_name: '新月馕店',
      phone,
      address: `人民路${phone}号`,
    }));
    for (const counts of ['新增：2\n• 更新：0\n• 跳过：0', '新增：0\n• 更新：0\n• 跳过：2']) {
      await willPick(archiveOf({ 'data.json': { customers } }));
      await handleImportZIP(screen);
      await press('跳过（只补新）');
      expect(said()).toContain(counts);
      const [branch] = await getLocalCustomers({ keyword: '新月馕店' });
      await updateLocalCustomer(branch!.id, { phone: '3' });
    }
  });

  it('re-importing an archive neither duplicates nor changes customers, even renamed ones', async () => {
    await signIn(people.wangLei);
    for (const address of ['人民东路', '解放北路'])
      await addLocalCustomer({ shop_sign_name: '百富饭馆', address });
    const renamed = await addLocalCustomer({ shop_sign_name: '天山烤肉' });
    await handleExportZIP(screen);
    const archive = await readBytes((await getBackupHistory())[0]!.localFilePath!);
    await updateLocalCustomer(renamed.id, { shop_sign_name: '天山烤肉馆' });
    const shops = async () =>
      (await getLocalCustomers()).map((one) => [one.id, one.shop_sign_name, one.address].join()).sort();
    const before = await shops();
    const restore = async (mode: string) => {
      await willPick(archive);
      await handleImportZIP(screen);
      await press(mode);
    };
    for (const mode of ['合并（同名更新）', '只留最新', '跳过（只补新）']) {
      await restore(mode);
      expect(await shops()).toEqual(before);
    }
    await restore('覆盖（清空后导入）');
    expect(await shops()).toHaveLength(before.length);
  });

  it('uploads all same-named branches of an offline archive once, even after a lost connection', async () => {
    await signIn(people.wangLei);
    const streets = ['人民东路', '解放北路'];
    // One of them has no sign over its door.
    const customers = streets.map((address, at) => ({
      id: `local_${address}`,
      [at === 0 ? 'shop_sign_name' : 'company_name']: '沙县小吃',
      address,
    }));
    // The first time, the connection breaks before they are sent.
    company.faults.refuse(({ method, path }) => method === 'POST' && path === '/api/v1/customers');
    for (const mode of ['合并（同名更新）', '跳过（只补新）', '合并（同名更新）']) {
      await willPick(archiveOf({ 'data.json': { customers } }));
      await handleImportZIP(screen);
      await press(mode);
      const branches = (await getLocalCustomers()).filter(
        ({ shop_sign_name }) => shop_sign_name === '沙县小吃',
      );
      expect(branches.map(({ address }) => address).sort()).toEqual(streets);
      company.faults.clear();
    }
  });

  describe('drafts in an archive', () => {
    const names = async () =>
      (
        (await company.as(people.wangLei).get('/api/v1/customers?pageSize=500')).data as {
          list: { shopSignName: string }[];
        }
      ).list.map(({ shopSignName }) => shopSignName);
    const drafts = async () =>
      (await readLocalCustomersRaw()).map(({ remark, draft_of }) => [remark, draft_of]);

    it('are restored only for the account that made them, and never uploaded', async () => {
      await signIn(people.wangLei);
      const [own] = await getLocalCustomers();
      await saveDraftCustomer({ shop_sign_name: '草稿店', remark: '新' });
      await saveDraftCustomer({ ...own, remark: '改到一半' });
      const before = await names();
      const begun = [
        ['新', undefined],
        ['改到一半', own!.id],
      ];
      await handleExportZIP(screen);
      const archive = await readBytes((await getBackupHistory())[0]!.localFilePath!);
      const restore = async () => {
        await willPick(archive);
        await handleImportZIP(screen);
        expect(said()).toContain(`将导入 ${before.length} 条客户`);
        await press('合并（同名更新）');
        expect(said()).toContain(`共 ${before.length} 条客户`);
      };
      await restore();
      expect(await drafts()).toEqual(begun);
      await signIn(people.chenGang);
      await restore();
      expect(await drafts()).toEqual([]);

      await takeNewPhone();
      await signIn(people.wangLei);
      await restore();
      await restore();
      expect(await drafts()).toEqual(begun);
      expect(await names()).not.toContain('草稿店');
      expect((await readCustomer(own!.id)).customer).not.toMatchObject({ remark: '改到一半' });
    });

    it('keep only files that exist on this phone or on the backend', async () => {
      await signIn(people.wangLei);
      const here = await fileOf('here.jpg');
      const photos = [here, 'file:///documents/photos/lost.jpg', '/uploads/a.jpg'];
      const draft_bills = photos.map((file_uri) => ({ file_uri }));
      const draft = { id: 'draft_1', isDraft: true, draft_of: 'c-1', draft_bills };
      const customers = [{ ...draft, site_photos: JSON.stringify(photos) }];
      await willPick(archiveOf({ 'data.json': { customers } }));
      await handleImportZIP(screen);
      const left = [here, '/uploads/a.jpg'];
      expect(await readLocalCustomersRaw()).toMatchObject([
        { site_photos: left, draft_bills: left.map((file_uri) => ({ file_uri })) },
      ]);
    });

    it('are recognised from any app version, while finished customers are uploaded', async () => {
      await signIn(people.wangLei);
      company.faults.refuse('POST /api/v1/customers');
      const { id } = await addLocalCustomer({ shop_sign_name: '等网络' });
      company.faults.clear();
      const draft = { isDraft: true, status: '暂存', lastSavedAt: '2026-03-01T08:00:00.000Z' };
      const customers = [
        { id: 'draft_1', shop_sign_name: '草稿', ...draft },
        { id: 'c-1', shop_sign_name: '旧版改到一半', ownerUserId: people.wangLei, ...draft },
        { id: 'local_1', shop_sign_name: '旧版草稿', status: 'draft' },
        { id, shop_sign_name: '等网络' },
        { id: 'pending_elsewhere', shop_sign_name: '别处等网络' },
        { id: 'draft_2', shop_sign_name: '离线版已完成', isDraft: false, status: '有意向' },
        {
          id: 'c-2',
          shop_sign_name: '服务器上的',
          ownerUserId: people.wangLei,
          isDraft: true,
          status: '暂存',
        },
      ];
      const before = await names();
      await willPick(archiveOf({ 'data.json': { customers } }));
      await handleImportZIP(screen);
      await press('跳过（只补新）');
      const added = (await names()).filter((name) => !before.includes(name));
      expect(added.sort()).toEqual(['别处等网络', '服务器上的', '离线版已完成'].sort());
    });
  });

  it("merging an archive keeps the backend's photos, and overwriting asks first", async () => {
    await signIn(people.wangLei);
    const file = 'file:///documents/photos/a.jpg';
    const [own] = await getLocalCustomers();
    const { id } = own!;
    const api = company.as(people.wangLei);
    const photos = async () => (await api.get(`/api/v1/customers/${id}`)).data as Record<string, unknown>;
    const there = { sitePhotos: ['/uploads/there.jpg'], shopSignImage: '/uploads/sign.jpg' };
    await api.put(`/api/v1/customers/${id}`, there);
    const customer = { shop_sign_name: own!.shop_sign_name, shop_sign_image: file, remark: '改' };
    const site_photos = JSON.stringify([file, '/uploads/old.jpg']);
    const archive = archiveOf({ 'data.json': { customers: [{ ...customer, site_photos }] } });
    await willPick(archive);
    await handleImportZIP(screen);
    await press('合并（同名更新）');
    expect(said()).toContain('更新：1');
    expect(await photos()).toMatchObject({ ...there, remark: '改' });

    const asked = vi.fn(async () => false);
    screen.alerts.showConfirm = asked;
    await willPick(archive);
    await handleImportZIP(screen);
    await press('覆盖（清空后导入）');
    expect(asked).toHaveBeenCalledOnce();
    expect(await photos()).toMatchObject(there);
  });

  it('leaves out leads that the account may not export, and says so', async () => {
    await signIn(people.wangLei);
    const refusal = { allowed: false, reason: 'entity_off', msg: '线索未开放导出' };
    company.faults.answer('POST /api/v1/settings/check-dataio', 200, { code: 200, data: refusal });
    for (const flow of [handleExport, handleExportZIP]) {
      storedEntries.delete('@last_backup_time');
      await flow(screen);
      expect(said()).toMatch(/\n\n未包含线索：线索未开放导出$/);
      expect(said()).not.toContain('未能备份：');
      expect(storedEntries.has('@last_backup_time')).toBe(true);
    }
    const data = JSON.parse(Buffer.from(await readBytes(shareSheet.shared[0]!.uri)).toString());
    expect(data).toMatchObject({
      outcallCustomers: [],
      unread: expect.arrayContaining(['outcallCustomers']),
    });

    company.faults.clear();
    company.faults.refuse('POST /api/v1/settings/check-dataio');
    await handleExport(screen);
    expect(said()).toBe('导出已关闭: 权限校验失败，请检查网络');
  });

  it('downloads the photo archive despite an expired session, and can import it again', async () => {
    await signIn(people.wangLei);
    await screen.load();
    company.faults.answer('GET /api/v1/sync/photos/export', 401, {}, 2);
    await handleExportPhotosOnly(screen);
    const { serverPhotoCount, history } = screen.current();
    expect(serverPhotoCount).toBeGreaterThan(0);
    await willPick(await readBytes(history[0]!.localFilePath!));
    await handleImportPhotosOnly(screen);
    expect(said()).toMatch(/^导入成功: 已上传 \d+ 个文件/);
  });
});
