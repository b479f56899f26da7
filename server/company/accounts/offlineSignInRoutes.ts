import { randomUUID } from 'node:crypto';

import { allOf, where } from '../base/store';
import { textOf } from '../base/values';
import type { Family } from '../http/family';
import { listPage } from '../http/paging';
import { badInput } from '../http/refusal';
import { anonymous, signedIn } from '../http/routes';

const MAX_LENGTH = 200;
const cut = (value: unknown) => textOf(value)?.slice(0, MAX_LENGTH) ?? null;

interface Entry {
  received_at: number;
  [column: string]: unknown;
}

/** Sign-ins to the offline edition, which phones report when they get a connection. */
export const offlineSignIns: Family = {
  tables: `
    CREATE TABLE offline_sign_ins (
      id TEXT PRIMARY KEY,
      username TEXT,
      device TEXT,
      result TEXT NOT NULL,
      device_type TEXT,
      device_model TEXT,
      os_name TEXT,
      os_version TEXT,
      browser TEXT,
      ip TEXT,
      province TEXT,
      city TEXT,
      received_at INTEGER NOT NULL
    );
    CREATE INDEX offline_sign_ins_by_username ON offline_sign_ins (username, received_at);
  `,
  routes: [
    anonymous.post('/api/v1/logs/offline-login', ({ company: { db, time }, body, ip }) => {
      if (body.result !== 'success' && body.result !== 'fail') throw badInput('登录结果无效');
      db.insert('offline_sign_ins', {
        id: randomUUID(),
        username: cut(body.username),
        device: cut(body.device),
        result: body.result,
        device_type: cut(body.deviceType),
        device_model: cut(body.deviceModel),
        os_name: cut(body.osName),
        os_version: cut(body.osVersion),
        browser: cut(body.browser),
        ip,
        received_at: time.now(),
      });
    }),

    signedIn.get('/api/v1/logs/offline-login', ({ company: { db, time }, user, query }) => {
      const { rows, total } = listPage<Entry>(db, query, {
        select: `id, username, device, result, device_type AS deviceType, device_model AS deviceModel,
                 os_name AS osName, os_version AS osVersion, browser, ip, province, city, received_at`,
        from: 'offline_sign_ins',
        where: allOf(where('username = ?', user.phone), query.result && where('result = ?', query.result)),
        order: 'received_at DESC, id',
      });
      return {
        list: rows.map(({ received_at, ...entry }) => ({
          ...entry,
          location: null,
          ts: time.iso(received_at),
        })),
        total,
      };
    }),
  ],
};
