import { randomUUID } from 'node:crypto';

import { requirePermission, scopeOf } from '../accounts/scope';
import type { Company } from '../base/company';
import { camelKeys, isFields, numberOf, textOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput } from '../http/refusal';
import { anonymous, open, signedIn } from '../http/routes';
import { permission } from './permission';

/** The app sends its audit queue in portions of this size. */
const AUDIT_PORTION = 50;

const tables = `
  CREATE TABLE data_exits (
    id TEXT PRIMARY KEY,
    user_id TEXT,
    device_token TEXT,
    device_model TEXT,
    device_os TEXT,
    device_type TEXT,
    module TEXT,
    kind TEXT,
    entity TEXT,
    count INTEGER,
    file_name TEXT,
    occurred_at TEXT,
    received_at INTEGER NOT NULL
  );
  CREATE TABLE app_versions (
    code INTEGER PRIMARY KEY,
    version TEXT NOT NULL,
    notes TEXT NOT NULL,
    force INTEGER NOT NULL,
    browser_download INTEGER NOT NULL,
    apk_url TEXT NOT NULL,
    file_size INTEGER NOT NULL,
    enabled INTEGER NOT NULL
  );
`;

interface Version {
  code: number;
  version: string;
  notes: string;
  force: number;
  browserDownload: number;
  apkUrl: string;
  fileSize: number;
}

function updateFor({ db }: Company, installed: number) {
  const newest = db.one<Version>(
    `SELECT code, version, notes, force, browser_download AS browserDownload, apk_url AS apkUrl, file_size AS fileSize
     FROM app_versions WHERE enabled = 1 ORDER BY code DESC`,
  );
  const updateAvailable = !!newest && newest.code > installed;
  return {
    enabled: !!newest,
    updateAvailable,
    force: updateAvailable && !!newest.force,
    latestVersionCode: newest?.code ?? 0,
    latestVersion: newest?.version ?? '',
    notes: newest?.notes ?? '',
    apkUrl: newest?.apkUrl ?? '',
    browserDownload: !!newest?.browserDownload,
    fileSize: newest?.fileSize ?? 0,
  };
}

export const settings: Family = {
  tables,
  routes: [
    open.get('/settings', ({ company }) => company.settings.open()),
    open.get('/api/v1/settings', ({ company }) => company.settings.open()),

    signedIn.put('/settings', ({ company, user, body }) => {
      requirePermission(user.role === 'super_admin');
      company.settings.set(body.key, body.value);
    }),

    signedIn.get('/api/v1/settings/watermark_config', ({ company }) =>
      company.settings.get('watermark_config'),
    ),
    signedIn.get('/api/v1/settings/customer-stats-scope', ({ user }) => ({
      scope: ['self', 'own_group'].includes(scopeOf(user)) ? 'own_group' : 'all',
      groupId: user.groupId,
      userId: user.id,
    })),
    signedIn.get('/api/v1/settings/data-import', ({ company }) => ({
      enabled: company.settings.get('import_enabled'),
    })),
    signedIn.get('/api/v1/settings/visit-stats-export', ({ company }) => ({
      enabled: company.settings.get('visit_stats_export'),
    })),

    signedIn.post('/api/v1/settings/check-dataio', ({ company, user, body: { entity, action } }) => {
      if (entity !== 'customers' && entity !== 'leads') throw badInput('未知的数据类型');
      if (action !== 'import' && action !== 'export') throw badInput('未知的操作');
      return { ...permission(company, user, action, `${action}_${entity}`), scope: scopeOf(user) };
    }),
    signedIn.post('/api/v1/stats/check-export', ({ company, user, body }) =>
      permission(company, user, 'export', body.kind === 'jianyue' ? 'export_jianyue' : 'export_customers'),
    ),

    open.post('/api/v1/client-data-exit/log', ({ company: { db, time }, user, device, body }) => {
      if (!user && !device.token) throw badInput('缺少设备标识');
      if (!Array.isArray(body.records)) throw badInput('缺少记录');
      const records = body.records.slice(0, AUDIT_PORTION);
      db.transaction(() => {
        // A record that makes no sense is stored with what it has: refusing it would block the phone's queue
        // for good.
        for (const record of records.map((sent) => (isFields(sent) ? camelKeys(sent) : {}))) {
          db.insert('data_exits', {
            id: randomUUID(),
            user_id: user?.id,
            device_token: device.token,
            device_model: device.model,
            device_os: device.os,
            device_type: device.type,
            module: textOf(record.module),
            kind: textOf(record.kind),
            entity: textOf(record.entity),
            count: numberOf(record.count),
            file_name: textOf(record.fileName),
            occurred_at: textOf(record.occurredAt),
            received_at: time.now(),
          });
        }
      });
      return { written: records.length };
    }),

    anonymous.get('/api/v1/app/check-update', ({ company, query }) =>
      updateFor(company, numberOf(query.versionCode) ?? 0),
    ),
  ],
};
