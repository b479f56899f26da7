import { afterAll, beforeEach, describe, expect, it } from 'vitest';

import { startCompany, type TestCompany } from '../../testing';

const [SUPER, ADMIN, WANG_LEI, LI_NA] = ['13900000001', '13900000002', '13900000005', '13900000006'];

let company: TestCompany;
beforeEach(async () => {
  await company?.stop();
  company = await startCompany();
});
afterAll(() => company.stop());

describe('server settings', () => {
  const set = (phone: string, key: string, value: unknown) =>
    company.as(phone).put('/settings', { key, value });

  it('can be changed only by the super administrator, and read by everyone', async () => {
    expect((await set(ADMIN, 'map_scope', 'team')).status).toBe(403);
    expect((await set(SUPER, 'map_scope', 'team')).status).toBe(200);
    expect((await set(SUPER, 'floating_filter_pages', { 'fuel-cost': false })).status).toBe(200);
    const answers = [await company.with().get('/settings'), await company.with().get('/api/v1/settings')];
    for (const { data } of answers) {
      expect(data).toEqual({
        photos: { saveMode: 'server' },
        upload: { enabled: true, camera: true, sitePhoto: true, bill: true, contract: true },
        photoAutoClean: { enabled: true, days: 7 },
        map: { scope: 'team', customer: 'all', lead: 'all' },
        backendAccess: { userEnabled: false },
        appLock: { enabled: true, timeoutMinutes: 5, requireOnOpen: false },
        floatingFilter: { enabled: true, scope: 'all', pages: { 'fuel-cost': false } },
      });
    }
  });

  it.each([
    ['unknown', true],
    ['constructor', true],
    ['map_scope', 'everything'],
    ['upload_enabled', 'yes'],
    ['photo_auto_clean_days', 0],
    ['photo_auto_clean_days', '7'],
    ['app_lock_timeout', 7],
    ['watermark_config', { opacity: 'low' }],
    ['captcha', null],
  ])('refuse %s = %j', async (key, value) => {
    expect((await set(SUPER, key, value)).status).toBe(400);
  });

  it("keep the values that a partial update doesn't mention", async () => {
    await set(SUPER, 'watermark_config', { appEnabled: true, opacity: 0.2 });
    const { data } = await company.as(LI_NA).get('/api/v1/settings/watermark_config');
    expect(data).toMatchObject({ appEnabled: true, opacity: 0.2, phoneMask: 'masked', gapX: 220 });
  });
});

describe('import and export permission', () => {
  const check = async (phone: string, entity: string, action: string) =>
    (await company.as(phone).post('/api/v1/settings/check-dataio', { entity, action })).data;

  it('reports the first reason for a refusal', async () => {
    expect(await check(LI_NA, 'customers', 'export')).toMatchObject({
      allowed: false,
      reason: 'no_export_perm',
      msg: '该账号没有导出权限',
    });
    expect(await check(LI_NA, 'customers', 'import')).toMatchObject({
      allowed: true,
      reason: 'ok',
      scope: 'self',
    });
    expect(await check(WANG_LEI, 'leads', 'export')).toMatchObject({ allowed: true, scope: 'own_group' });

    company.setSetting('export_leads', false);
    expect(await check(LI_NA, 'leads', 'export')).toMatchObject({
      reason: 'entity_off',
      msg: '管理员未开放该类数据',
    });
    expect(await check(ADMIN, 'leads', 'export')).toMatchObject({ allowed: true, scope: 'all' });

    company.setSetting('export_enabled', false);
    expect(await check(ADMIN, 'leads', 'export')).toMatchObject({
      reason: 'global_off',
      msg: '导出功能已关闭',
    });
    company.setSetting('import_enabled', false);
    expect(await check(ADMIN, 'leads', 'import')).toMatchObject({
      reason: 'global_off',
      msg: '导入功能已关闭',
    });
  });

  it('can be switched off for the short export alone', async () => {
    company.setSetting('export_jianyue', false);
    const wangLei = company.as(WANG_LEI);
    expect((await wangLei.post('/api/v1/stats/check-export')).data.allowed).toBe(true);
    expect((await wangLei.post('/api/v1/stats/check-export', { kind: 'jianyue' })).data.reason).toBe(
      'entity_off',
    );
  });
});

describe('export audit', () => {
  const log = (headers: Record<string, string>, count: number) =>
    company.with(headers).post('/api/v1/client-data-exit/log', {
      records: Array.from({ length: count }, (_, i) => ({ module: '正式客户', kind: 'export', count: i })),
    });

  it('accepts the first fifty records of a request, from a known device or user', async () => {
    expect((await log({}, 1)).status).toBe(400);
    expect((await log({ 'x-device-token': 'd1', 'x-device-type': 'mobile' }, 60)).data).toEqual({
      written: 50,
    });
    expect((await log({ Authorization: `Bearer ${company.signIn(WANG_LEI).token}` }, 1)).data.written).toBe(
      1,
    );
    const stored = company.db.all(
      'SELECT user_id, device_token, max(count) AS last FROM data_exits GROUP BY user_id',
    );
    expect(stored).toEqual([
      { user_id: null, device_token: 'd1', last: 49 },
      { user_id: WANG_LEI, device_token: null, last: 0 },
    ]);
  });
});

it('offers a published version to older apps, with the package to download', async () => {
  const check = async (code: number) =>
    (await company.with().get(`/api/v1/app/check-update?versionCode=${code}`)).data;
  expect(await check(100)).toMatchObject({ enabled: true, updateAvailable: false, force: false });

  const apk = Buffer.from('package');
  company.publishVersion({ version: '1.2.0', code: 120, notes: '更快', force: true, apk });
  const offer = await check(100);
  expect(offer).toMatchObject({
    updateAvailable: true,
    force: true,
    latestVersion: '1.2.0',
    notes: '更快',
    fileSize: 7,
  });
  expect(Buffer.from(await (await fetch(company.url + offer.apkUrl)).arrayBuffer())).toEqual(apk);
  expect(await check(120)).toMatchObject({ updateAvailable: false, force: false, latestVersionCode: 120 });
});
