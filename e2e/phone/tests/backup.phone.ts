import { people } from '../../../server/company/seed/people';
import { expect, pdf, type Phone, picture, test } from '../fixtures';
import { DOCUMENTS, DOWNLOADS } from '../native/Disk';

const offline = { edition: 'offline', signedInAs: people.wangLei } as const;

function putOnPhone(phone: Phone, { name, buffer }: ReturnType<typeof picture>): string {
  const uri = `${DOCUMENTS}customer_files/${name}`;
  phone.disk.makeFolder(`${DOCUMENTS}customer_files`);
  phone.disk.write(uri, buffer);
  return uri;
}

test('restores a backup on a phone with another encryption key', async ({ phone, openApp }) => {
  const site = picture('site.png');
  const contract = {
    id: 'f',
    file_name: '合同.pdf',
    file_type: 'pdf',
    file_uri: putOnPhone(phone, pdf('a.pdf')),
  };
  // Long enough to be split into several chunks, with characters that span the boundaries.
  const remark = '电价😀'.repeat(60_000);
  await openApp({
    ...offline,
    customers: [
      {
        id: 'local_1',
        shop_sign_name: '天山超市',
        phone: '13800138000',
        status: '有意向',
        follow_up_date: '2099-01-05',
        follow_up_time: '15:00',
        site_photos: [putOnPhone(phone, site)],
      },
      {
        id: 'local_2',
        shop_sign_name: '昆仑饭店',
        competitor_info: remark,
        // The format of the previous version.
        site_photos: [`data:image/png;base64,${site.buffer.toString('base64')}`],
      },
    ],
    entries: {
      customer_contracts_local_1: JSON.stringify([contract]),
      calendar_sync_map_v1: JSON.stringify({ local_1: { eventId: '9' } }),
    },
  });
  await phone.sees('天山超市');
  expect(phone.entries.get('local_customers')).not.toContain('base64');
  await phone.open('/wifi-sync');
  await phone.press('导出数据');
  await phone.confirms('3 个照片或附件不在此文件中');
  await phone.press('导出ZIP（含照片）');
  await phone.press('打开 / 分享');
  await phone.until(() => phone.shared.files.length === 2);
  const [json, archive] = phone.shared.files;
  expect(phone.disk.list(`${DOWNLOADS}数据备份`)).toHaveLength(1);

  await phone.stop();
  phone.database('ExpoSQLiteStorage').exec('DELETE FROM storage');
  phone.secrets.clear();
  phone.disk.remove(`${DOCUMENTS}customer_files`);
  await openApp({ ...offline, at: '/wifi-sync' });
  phone.pickers.willPick(archive!);
  await phone.press('导入ZIP（含照片）');
  await phone.press('智能模式（推荐）');
  await phone.confirms('新增：2 条');
  const appointment = { startDate: new Date(2099, 0, 5, 15).toISOString() };
  expect([...phone.calendar.values()]).toMatchObject([appointment]);
  phone.pickers.willPick({ ...json!, buffer: Buffer.concat([Buffer.from('\uFEFF'), json!.buffer]) });
  await phone.press('导入数据');
  await phone.press('跳过模式');
  await phone.confirms('跳过：2 条');
  expect(phone.calendar.size).toBe(1);
  phone.pickers.willPick(archive!);
  await phone.press('导入数据');
  await phone.confirms('JSON 解析失败');
  expect(phone.entries.get('local_customers')).toContain(remark);

  for (const id of ['local_2', 'local_1']) {
    await phone.open('/customer-detail', { id });
    await phone.sees(`ID: ${id}`);
    const shown = phone.images().find((uri) => uri.includes('crm_photos'));
    expect(phone.disk.read(shown!)).toEqual(site.buffer);
  }
  await phone.sees('13800138000');
  await phone.sees('合同.pdf');
});

test('backs up and restores more visit pictures than fit in memory, as JSON and as ZIP', async ({
  phone,
  openApp,
}) => {
  const count = 30;
  const visits = Array.from({ length: count }, (_, index) => ({
    id: `v${index}`,
    customerId: `local_${index % 10}`,
    visitType: '实地拜访',
    content: `第 ${index} 次谈电价`,
    images: [`data:image/jpeg;base64,${btoa(`${index}`.padStart(6))}${'A'.repeat(400_000)}`],
    createdAt: new Date(1_767_225_600_000 + index * 60_000).toISOString(),
  }));
  const customers = Array.from({ length: 10 }, (_, index) => ({
    id: `local_${index}`,
    shop_sign_name: `客户${index}`,
  }));
  const table = phone.database('customers.db');
  table.exec(
    'CREATE TABLE visits (id TEXT PRIMARY KEY, customer_id TEXT, visit_type TEXT, content TEXT, images TEXT, created_at TEXT)',
  );
  const put = table.prepare('INSERT INTO visits VALUES (?, ?, ?, ?, ?, ?)');
  for (const { id, customerId, visitType, content, images, createdAt } of visits)
    put.run(id, customerId, visitType, content, JSON.stringify(images), createdAt);
  const lists = customers.map(({ id }) => [
    `local_visits_${id}`,
    JSON.stringify(visits.filter(({ customerId }) => customerId === id)),
  ]);
  phone.disk.makeFolder(`${DOCUMENTS}customer_files`);
  phone.disk.write(`${DOCUMENTS}customer_files/unused.jpg`, Buffer.from('x'));
  await openApp({ ...offline, customers, entries: Object.fromEntries(lists) });
  await phone.wait(60_000);
  expect(phone.disk.list(`${DOCUMENTS}customer_files`)).toEqual([]);
  await phone.open('/wifi-sync');
  await phone.press('导出数据');
  await phone.confirms('数据已导出');
  await phone.press('导出ZIP（含照片）');
  await phone.press('打开 / 分享');
  await phone.until(() => phone.shared.files.length === 2);

  const pictures = () =>
    table.prepare('SELECT images FROM visits ORDER BY created_at').pluck().all() as string[];
  const before = pictures();
  for (const [button, backup] of [
    ['导入数据', 0],
    ['导入ZIP（含照片）', 1],
  ] as const) {
    table.exec('DELETE FROM visits');
    phone.database('ExpoSQLiteStorage').exec("DELETE FROM storage WHERE key LIKE 'local_visits_%'");
    phone.pickers.willPick(phone.shared.files[backup]!);
    await phone.press(button);
    await phone.press('智能模式（推荐）');
    await phone.confirms(`新增：${count} 条`);
    if (backup === 0) expect(pictures()).toEqual(before);
    else expect(pictures()).toHaveLength(count);
    const list = JSON.parse(phone.entries.get('local_visits_local_3')!) as typeof visits;
    expect(list.map(({ id }) => id)).toEqual(
      visits.filter(({ customerId }) => customerId === 'local_3').map(({ id }) => id),
    );
  }
});

test("network: exports the backend's photo archive and imports it again", async ({ phone, openApp }) => {
  await openApp({ edition: 'network', signedInAs: people.wangLei, at: '/wifi-sync' });
  await phone.sees('当前可导出');
  phone.network.set(false);
  await phone.press('导出照片（ZIP）');
  await phone.confirms('网络连接失败');
  phone.network.set(true);
  await phone.press('导出照片（ZIP）');
  await phone.until(() => phone.shared.files.length === 1);
  phone.pickers.willPick(phone.shared.files[0]!);
  await phone.press('导入照片');
  await phone.confirms('已上传');
});
