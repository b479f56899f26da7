import { vi } from 'vitest';

import { customerId } from '../../../server/company/seed/customers';
import { leadId } from '../../../server/company/seed/leads';
import { people } from '../../../server/company/seed/people';
import type { TestCompany } from '../../../server/testing';
import { expect, type Phone, picture, test } from '../fixtures';

const DAY = 86_400_000;

/** The user leaves the app, Android ends it, and the user starts it again. */
async function leaveAndRestart(phone: Phone) {
  phone.system.toBackground();
  await phone.wait(5_000);
  await phone.start();
}

/** The user presses `button` and leaves the app, and Android ends it before the backend has got the request. */
async function endDuringSave(phone: Phone, company: TestCompany, button: string, request: string) {
  const release = company.faults.hold(request);
  company.faults.refuse(request);
  void phone.press(button);
  const seen = () => company.requests.map(({ method, path }) => `${method} ${path}`);
  await vi.waitFor(() => expect(seen()).toContain(request));
  phone.system.toBackground();
  await vi.waitFor(() => expect(phone.entries.get('interrupted_forms')).toContain('sealed'));
  await phone.stop();
  release();
  await phone.start();
}

async function openTrip(phone: Phone) {
  await phone.open('/fuel-cost');
  await phone.press('添加行车记录');
}

async function openReminder(phone: Phone) {
  await phone.open('/reminders');
  await phone.press('新建');
}

test('restores an unsaved visit and an unsaved customer after Android ends the app', async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  const openVisit = () => phone.open('/customer-followup', { id: customerId(0) });
  await openVisit();
  await phone.type(/^请输入拜访内容/, '看了配电房');
  phone.pickers.lastingMs = 60_000;
  phone.pickers.willPick(picture('电表.png'));
  await phone.press('拍照或从相册选择');
  await phone.press('拍照');
  await phone.wait(40_000);
  await phone.start();
  phone.pickers.lastingMs = 0;
  await openVisit();
  await phone.sees('看了配电房');
  expect(phone.images()).toEqual([expect.stringMatching(/^data:image/)]);
  await phone.press('明天');
  await phone.press('保存');
  await phone.sees('拜访记录已保存');

  await phone.open('/customer-create');
  await phone.type('门头对外名称', '昆仑饭店');
  phone.pickers.willPick(picture('门头.png'));
  await phone.press('添加照片');
  await phone.press('从相册选择');
  await phone.until(() => phone.images().length === 1);
  await leaveAndRestart(phone);
  await phone.open('/customer-create');
  await phone.sees('昆仑饭店');
  // Waits until the clean-up of unused files has run.
  await phone.wait(60_000);
  expect(phone.images().map((uri) => phone.disk.isFile(uri))).toEqual([true]);
});

test("restores a visit interrupted in the camera without another customer's photo", async ({
  phone,
  openApp,
}) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  const openVisit = (index: number) => phone.open('/customer-followup', { id: customerId(index) });
  const openCamera = async () => {
    await phone.press('拍照或从相册选择');
    await phone.press('拍照');
  };
  await openVisit(0);
  await phone.type(/^请输入拜访内容/, '看了配电房');
  phone.pickers.lastingMs = 60_000;
  await openCamera();
  await phone.wait(40_000);
  await phone.start();

  phone.pickers.lastingMs = 1_000;
  await openVisit(1);
  phone.pickers.willPick(picture('电表.png'));
  await openCamera();
  await phone.until(() => phone.images().length === 1);
  await phone.start();

  await openVisit(0);
  await phone.sees('看了配电房');
  await phone.wait(5_000);
  expect(phone.images()).toEqual([]);
});

test("restores a lead's follow-up to its author only, without overwriting a colleague's change", async ({
  phone,
  openApp,
  company,
}) => {
  const lead = `/api/v1/leads/${leadId(0)}`;
  const openFollowup = async () => {
    await phone.open('/outcall-followup-add', { customerId: leadId(0) });
    await phone.wait(5_000);
  };
  await openApp({ signedInAs: people.wangLei });
  await openFollowup();
  await phone.type('跟进内容', '年底到期');
  await phone.press('有意向');
  await phone.press('已入市');
  await leaveAndRestart(phone);
  await company.as(people.liNa).put(lead, { customer_status: '无意向' });

  await openApp({ signedInAs: people.liNa });
  await openFollowup();
  await phone.seesNo('年底到期');

  await openApp({ signedInAs: people.wangLei });
  await openFollowup();
  await phone.press('保存');
  await phone.sees('跟进记录已添加');
  const { data } = await company.as(people.wangLei).get(lead);
  expect(data).toMatchObject({ lastNote: '年底到期', customerStatus: '无意向', entryStatus: '已入市' });

  // The saved form is still open behind the message.
  await leaveAndRestart(phone);
  await openFollowup();
  await phone.seesNo('年底到期');
});

test("restores a lead's follow-up after the backend has ended the session", async ({
  phone,
  openApp,
  company,
}) => {
  const openFollowup = () => phone.open('/outcall-followup-add', { customerId: leadId(0) });
  await openApp({ signedInAs: people.wangLei });
  await openFollowup();
  await phone.type('跟进内容', '年底到期');
  phone.allowInLog(/401/);
  company.revokeSessions(people.wangLei);
  phone.system.toBackground();
  phone.system.toForeground();
  await phone.sees('已被强制下线');
  await phone.wait(5_000);
  await openApp({ signedInAs: people.wangLei });
  await openFollowup();
  await phone.sees('年底到期');
});

test('restores the status chosen in a follow-up whose lead had not loaded yet', async ({
  phone,
  openApp,
  company,
}) => {
  const lead = `/api/v1/leads/${leadId(0)}`;
  await openApp({ signedInAs: people.wangLei });
  company.faults.refuse(`GET ${lead}`);
  phone.allowInLog(/backend not reached/);
  await phone.open('/outcall-followup-add', { customerId: leadId(0) });
  await phone.type('跟进内容', '年底到期');
  await phone.press('有意向');
  await leaveAndRestart(phone);
  company.faults.clear();
  await phone.open('/outcall-followup-add', { customerId: leadId(0) });
  await phone.sees('年底到期');
  await phone.press('保存');
  await phone.sees('跟进记录已添加');
  expect((await company.as(people.wangLei).get(lead)).data).toMatchObject({ customerStatus: '有意向' });
});

test('restores an appointment without the day on which it was begun, once that has passed', async ({
  phone,
  openApp,
  company,
}) => {
  const openForm = async () => {
    await phone.open('/outcall-appointment');
    await phone.press('新建预约');
  };
  await openApp({ signedInAs: people.wangLei });
  await openForm();
  await phone.type('备注', '带上报价单');
  phone.system.toBackground();
  await phone.wait(5_000);
  await phone.stop();
  await phone.wait(DAY);
  await phone.start();
  await openForm();
  await phone.sees('带上报价单');
  const texts = phone.texts();
  expect(texts[texts.indexOf('预约日期') + 1]).toBe(company.time.day(phone.now));
});

test("doesn't mix a restored lead's usage with the one that a colleague has entered since", async ({
  phone,
  openApp,
  company,
}) => {
  const lead = `/api/v1/leads/${leadId(0)}`;
  await company.as(people.liNa).put(lead, { usage_raw_kwh: null, usage_monthly_kwh: null });
  const openLead = async () => {
    await phone.open('/outcall-list');
    await phone.pressLong('华盛汽修厂');
    await phone.press('编辑客户');
  };
  await openApp({ signedInAs: people.wangLei });
  await openLead();
  await phone.type('按数值录入电量（选填，单位万度）', '180');
  await phone.type('法人', '王建国');
  await leaveAndRestart(phone);
  await company.as(people.liNa).put(lead, { electricity_usage: '2-5万度电' });
  await openLead();
  await phone.sees('王建国');
  await phone.sees('2-5万度电');
  await phone.seesNo('月均 180 万度');
});

test('restores a new reminder after Android ends the app', async ({ phone, openApp, company }) => {
  company.db.run('DELETE FROM reminders');
  await openApp({ signedInAs: people.wangLei });
  await openReminder(phone);
  await phone.type('提醒内容', '送合同');
  await phone.type('备注（可选）', '带公章');
  phone.pickers.willPickMoment(new Date(phone.now + 2 * DAY));
  await phone.press(/^预约日期 /);
  await phone.press('点击选择客户');
  await phone.press('喀什金穗实业有限公司');
  await phone.sees('新建预约提醒');
  await leaveAndRestart(phone);
  await openReminder(phone);
  await phone.sees('带公章');
  await phone.press('保存');
  await phone.seesNo('新建预约提醒');
  const { data } = await company.as(people.wangLei).get('/api/v1/reminders');
  const appointment_date = company.time.day(phone.now + 2 * DAY);
  expect(data.reminders).toMatchObject([{ customer_id: customerId(0), note: '带公章', appointment_date }]);
});

/** The backend stores the reminder, but its answer is lost. Then Android ends the app. */
async function loseAnswerAndStop(phone: Phone, company: TestCompany) {
  phone.allowInLog(/addLocalReminder|Save new reminder/);
  company.faults.dropAnswer('POST /api/v1/reminders', 1);
  await phone.press('保存');
  await phone.confirms('保存失败');
  phone.system.toBackground();
  await phone.wait(5_000);
  await phone.stop();
}

test('adds a reminder only once if its first save got no answer before Android ended the app', async ({
  phone,
  openApp,
  company,
}) => {
  company.db.run('DELETE FROM reminders');
  await openApp({ signedInAs: people.wangLei });
  await openReminder(phone);
  await phone.type('提醒内容', '送合同');
  await phone.type('备注（可选）', '带公章');
  await phone.press('点击选择客户');
  await phone.press('喀什金穗实业有限公司');
  await loseAnswerAndStop(phone, company);
  // The time that the form had proposed passes.
  await phone.wait(DAY);
  await phone.start();
  await openReminder(phone);
  await phone.sees('带公章');
  await phone.press('保存');
  await phone.seesNo('新建预约提醒');
  const { data } = await company.as(people.wangLei).get('/api/v1/reminders');
  expect(data.reminders).toMatchObject([{ content: '送合同', note: '带公章' }]);
});

test("a reminder typed over a restored one doesn't replace it", async ({ phone, openApp, company }) => {
  await openApp({ signedInAs: people.wangLei });
  const chooseDay = async (days: number) => {
    phone.pickers.willPickMoment(new Date(phone.now + days * DAY));
    await phone.press(/^预约日期 /);
  };
  for (const typeNext of [() => phone.type('提醒内容', '收资料'), () => chooseDay(9)]) {
    company.db.run('DELETE FROM reminders');
    await openReminder(phone);
    await phone.type('提醒内容', '回访');
    await chooseDay(2);
    await phone.press('点击选择客户');
    await phone.press('喀什金穗实业有限公司');
    await loseAnswerAndStop(phone, company);
    await phone.start();
    await openReminder(phone);
    await phone.sees('已填入上次未保存的内容');
    await typeNext();
    await leaveAndRestart(phone);
    await openReminder(phone);
    await phone.sees('已填入上次未保存的内容');
    await phone.press('保存');
    await phone.seesNo('新建预约提醒');
    const { data } = await company.as(people.wangLei).get('/api/v1/reminders');
    expect(data.reminders).toHaveLength(2);
  }
});

test("doesn't restore a reminder that was stored before its user left the app to allow the calendar", async ({
  phone,
  openApp,
}) => {
  phone.permissions.calendar = 'denied';
  await openApp({ signedInAs: people.wangLei });
  await openReminder(phone);
  await phone.type('提醒内容', '送合同');
  await phone.press('点击选择客户');
  await phone.press('喀什金穗实业有限公司');
  await phone.press('同步到系统日历');
  await phone.press('保存');
  await phone.sees('需要日历权限');
  await leaveAndRestart(phone);
  await openReminder(phone);
  await phone.sees('请输入提醒内容');
});

test('restores a trip with its photos, and adds it only once if its first save got no answer', async ({
  phone,
  openApp,
  company,
}) => {
  company.db.run('DELETE FROM driving_records');
  await openApp({ signedInAs: people.wangLei });
  await openTrip(phone);
  const day = company.time.day(phone.now);
  await phone.type('行驶里程 (km)', '300');
  await phone.press('是否出差（含高速）');
  phone.pickers.willPick(picture('票据.png'));
  await phone.press('添加票据');
  phone.pickers.lastingMs = 60_000;
  phone.pickers.willPick(picture('里程表.png'));
  await phone.press('拍照');
  await phone.wait(40_000);
  await phone.stop();
  await phone.wait(DAY);
  await phone.start();
  // Unused files are deleted within a minute of the start and of opening the form.
  await phone.wait(60_000);
  await phone.open('/fuel-cost');
  await phone.sees('已填入上次未保存的内容');
  await phone.wait(60_000);

  company.faults.dropAnswer('POST /api/v1/fuel-cost/records');
  company.faults.refuse('GET /api/v1/fuel-cost/records');
  phone.allowInLog(/Failed to add record/);
  await phone.press('添加记录');
  await phone.confirms('保存记录失败');
  await leaveAndRestart(phone);
  company.faults.clear();
  await phone.open('/fuel-cost');
  await phone.confirms('记录已保存');
  const { data } = await company.as(people.wangLei).get('/api/v1/fuel-cost/records');
  const isUploaded = expect.stringMatching(/^\/uploads/);
  expect(data.records).toEqual([
    expect.objectContaining({ record_date: day, photo_uri: isUploaded, toll_photos: [isUploaded] }),
  ]);
});

test("restores a trip's date after its photo was interrupted, even if the photo is unfinished", async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ signedInAs: people.wangLei });
  await openTrip(phone);
  const day = company.time.day(phone.now);
  const photo = picture('里程表.png');
  phone.pickers.lastingMs = 60_000;
  phone.pickers.willPick(photo);
  await phone.press('拍照');
  photo.buffer = photo.buffer.subarray(0, 8);
  await phone.wait(40_000);
  await phone.stop();
  await phone.wait(DAY);
  await phone.start();
  await phone.open('/fuel-cost');
  await phone.sees(day);
});

test('restores an edited trip with the photo during which Android ended the app', async ({
  phone,
  openApp,
  company,
}) => {
  const path = '/api/v1/fuel-cost/records';
  const readTrip = async () => (await company.as(people.wangLei).get(path)).data.records[0];
  const { id } = await readTrip();
  const editTrip = async () => {
    await phone.open('/fuel-cost-record-detail', { id });
    await phone.press('编辑');
  };
  await openApp({ signedInAs: people.wangLei });
  await editTrip();
  await phone.type('里程数 (km)', '300');
  await phone.press('添加照片');
  phone.pickers.lastingMs = 60_000;
  phone.pickers.willPick(picture('里程表.png'));
  await phone.press('拍照');
  await phone.wait(40_000);
  await phone.stop();
  await phone.start();
  await editTrip();
  await phone.sees('已填入上次未保存的内容');
  await phone.press('保存');
  await phone.sees('保存成功');
  expect(await readTrip()).toMatchObject({
    id,
    mileage: 300,
    photo_uri: expect.stringMatching(/^\/uploads/),
  });
});

test("restores a trip whose sheet was closed, without another trip's photo", async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ signedInAs: people.wangLei });
  await openTrip(phone);
  await phone.type('备注 (可选)', '去疏勒送合同');
  await phone.press('关闭');
  const { id } = company.db.one<{ id: string }>('SELECT id FROM driving_records ORDER BY rowid')!;
  await phone.open('/fuel-cost-record-detail', { id });
  await phone.press('编辑');
  phone.pickers.lastingMs = 60_000;
  phone.pickers.willPick(picture('里程表.png'));
  await phone.press('添加照片');
  await phone.press('拍照');
  await phone.wait(40_000);
  await phone.stop();
  await phone.wait(60_000);
  await phone.start();
  await phone.open('/fuel-cost');
  await phone.sees('已填入上次未保存的内容');
  await phone.sees('去疏勒送合同');
  expect(phone.images()).toEqual([]);
});

test('restores a trip and a reminder that were being sent when Android ended the app', async ({
  phone,
  openApp,
  company,
}) => {
  await openApp({ signedInAs: people.wangLei });
  await openTrip(phone);
  await phone.type('行驶里程 (km)', '300');
  await phone.type('备注 (可选)', '去疏勒送合同');
  await endDuringSave(phone, company, '添加记录', 'POST /api/v1/fuel-cost/records');
  await phone.open('/fuel-cost');
  await phone.sees('去疏勒送合同');

  await openReminder(phone);
  await phone.type('提醒内容', '带公章');
  await phone.press('点击选择客户');
  await phone.press('喀什金穗实业有限公司');
  await endDuringSave(phone, company, '保存', 'POST /api/v1/reminders');
  await openReminder(phone);
  await phone.sees('带公章');
});
