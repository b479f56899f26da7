import { people } from '../../../server/company/seed/people';
import { expect, test } from '../fixtures';

const SHOP = '南湖超市';
const COMPANY = '喀什南湖百货有限公司';
const MINUTE = 60_000;

for (const edition of ['offline', 'network'] as const) {
  test(`${edition}: a new reminder is added to the calendar, rings after an offline start and opens its customer`, async ({
    phone,
    openApp,
    company,
  }) => {
    company.db.run('DELETE FROM reminders');
    const customers =
      edition === 'offline'
        ? [{ id: 'local_1', shop_sign_name: SHOP, company_name: COMPANY, status: '待跟进' }]
        : undefined;
    await openApp({ edition, signedInAs: people.wangLei, customers });
    await phone.sees('客户列表');
    await phone.open('/reminders');
    await phone.press('新建');
    await phone.type('提醒内容', '带合同去签字');
    await phone.type('备注（可选）', '要盖公章');
    const appointment = new Date(phone.now + 40 * MINUTE);
    // Avoids 00:00, which the calendar treats as a day without a time.
    appointment.setMinutes(appointment.getMinutes() || 1, 0, 0);
    for (const field of [/^预约日期 /, /^预约时间 /]) {
      phone.pickers.willPickMoment(appointment);
      await phone.press(field);
      await phone.wait(500);
    }
    await phone.press('同步到系统日历');
    await phone.press('点击选择客户');
    await phone.back();
    await phone.press('点击选择客户');
    await phone.type(/^搜索名称/, SHOP, { submit: true });
    await phone.sees('找到 1 条');
    await phone.press(COMPANY);
    await phone.press('保存');
    await phone.seesNo('新建预约提醒');
    await phone.until(() => phone.views('已同步到日历').length === 1);
    expect([...phone.calendar.values()]).toMatchObject([{ startDate: appointment.toISOString() }]);

    company.faults.refuse(/reminders/);
    await phone.start();
    await phone.wait(5_000);
    const [alarm, ...others] = phone.notifications.scheduled.values();
    expect([alarm?.title, alarm?.at, others]).toEqual([
      `预约提醒: ${SHOP}`,
      appointment.getTime() - 30 * MINUTE,
      [],
    ]);

    await phone.wait(alarm!.at - phone.now);
    await phone.sees(`预约提醒：${SHOP}`);
    await phone.stop();
    phone.notifications.tap(alarm!.id);
    phone.entries.set('camera_auto_open', 'true');
    await phone.start();
    await phone.wait(5_000);
    await phone.sees('客户详情');
    await phone.back();
    await phone.sees('客户列表');
  });
}

test('moves the calendar event, with its alarms, after a change on another phone', async ({
  phone,
  openApp,
  company,
}) => {
  const other = company.as(people.wangLei);
  company.db.run('DELETE FROM reminders');
  const { data } = await other.post('/api/v1/reminders', {
    reminder_time: '2099-01-05 15:00',
    content: '签字',
  });
  await openApp({ signedInAs: people.wangLei, at: '/reminders' });
  await phone.pressLong('签字');
  await phone.press('同步到日历');
  await phone.confirms('已同步到系统日历');
  const [before] = phone.calendar.values();

  await other.put(`/api/v1/reminders/${data.id}`, { reminder_time: '2099-01-06 09:15' });
  await phone.start();
  const startDate = new Date(2099, 0, 6, 9, 15).toISOString();
  await phone.until(() => [...phone.calendar.values()][0]?.startDate === startDate);
  const endDate = new Date(2099, 0, 6, 10, 15).toISOString();
  expect([...phone.calendar.values()]).toEqual([{ ...before, startDate, endDate }]);
  expect(before!.alarms).toHaveLength(2);

  // The user moves the event in the phone's calendar.
  const dragged = { ...before!, startDate: endDate };
  phone.calendar.set(before!.id!, dragged);
  await phone.start();
  await phone.wait(10_000);
  expect([...phone.calendar.values()]).toEqual([dragged]);
});

test('a merge renames the calendar event to the kept customer and keeps its alarms', async ({
  phone,
  openApp,
}) => {
  const customers = ['昆仑酒店', '昆仑宾馆'].map((shop_sign_name, index) => ({
    id: `local_${index}`,
    shop_sign_name,
    phone: '13800138000',
    status: '有意向',
    ...(index === 1 && { follow_up_date: '2099-01-05', follow_up_time: '15:00' }),
  }));
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers, at: '/reminders' });
  await phone.pressLong(/^跟进 昆仑宾馆/);
  await phone.press('同步到日历');
  await phone.confirms('已同步到系统日历');
  const [before] = phone.calendar.values();
  await phone.open('/customer-merge');
  await phone.press('合并这组客户');
  await phone.press('确认合并');
  await phone.confirms('已将客户合并到「昆仑酒店」');
  const notes = before!.notes!.replaceAll('昆仑宾馆', '昆仑酒店').replace('跟进 昆仑酒店', '跟进 昆仑宾馆');
  expect([...phone.calendar.values()]).toEqual([{ ...before, title: '【Kelvane】拜访 - 昆仑酒店', notes }]);
  expect(before!.alarms).toHaveLength(2);
});

test('the tab counts due follow-ups before the message centre was ever opened', async ({
  phone,
  openApp,
}) => {
  const due = { status: '有意向', follow_up_date: '2020-01-05' };
  const customers = [1, 2, 3].map((id) => ({ id: `local_${id}`, shop_sign_name: `${SHOP}分店`, ...due }));
  await openApp({ edition: 'offline', signedInAs: people.wangLei, customers });
  await phone.sees('客户列表');
  await phone.until(() => phone.texts().slice(-2).join() === '3,我的');
});

test('schedules reminders as soon as notifications are allowed, without a restart', async ({
  phone,
  openApp,
}) => {
  const { permissions, notifications, system } = phone;
  permissions.notifications = 'denied';
  await openApp({ edition: 'network', signedInAs: people.wangLei });
  await phone.sees('客户列表');
  await phone.wait(5_000);
  expect(notifications.scheduled.size).toBe(0);
  // The user grants the permission in the system's dialog or settings.
  system.toBackground();
  permissions.notifications = 'granted';
  system.toForeground();
  await phone.until(() => notifications.scheduled.size > 0);
});
