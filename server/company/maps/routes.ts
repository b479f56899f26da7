import { randomUUID } from 'node:crypto';

import { distanceKm, type Point } from '../../shared/geo';
import { locate } from '../../shared/places';
import { mayDelete, ownedInScope, requirePermission } from '../accounts/scope';
import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { changedFields } from '../base/fields';
import { allOf, type Condition, oneOf, where } from '../base/store';
import { camelKeys, type Fields, isFields, numberOf, textOf, textsOf } from '../base/values';
import { customersInScope, findCustomers } from '../customers/records';
import type { Family } from '../http/family';
import { badInput, notFound } from '../http/refusal';
import { signedIn } from '../http/routes';

const MOST_FILLED = 200;
/** How much longer a road is than the straight line. */
const DETOUR = 1.3;
/** Driving speed: 50 km an hour. */
const METRES_A_SECOND = 50 / 3.6;

interface Entry {
  id: string;
  companyName: string;
  address: string;
  createdBy: string;
}

/** Returns the entries of the temporary route that the caller can see, oldest first. */
function entriesOf({ db, settings }: Company, user: User, which?: Condition): Entry[] {
  const seen = allOf(ownedInScope(user, 'created_by', settings.get('temp_route_scope')), which);
  return db.all<Entry>(
    `SELECT id, company_name AS companyName, address, latitude, longitude, geocode_status AS geocodeStatus,
       geocode_error AS geocodeError, created_by AS createdBy
     FROM route_entries WHERE ${seen.sql} ORDER BY rowid`,
    ...seen.values,
  );
}

export function addRouteEntry({ db }: Company, userId: string, companyName: string, address: string): Entry {
  const id = randomUUID();
  db.insert('route_entries', { id, company_name: companyName, address, created_by: userId });
  return { id, companyName, address, createdBy: userId };
}

/** Looks up the position of an entry by its address or its name. Returns whether it was found. */
export function resolveRouteEntry({ db }: Company, { id, companyName, address }: Entry): boolean {
  const found = locate(address) ?? locate(companyName + address);
  db.update('route_entries', id, {
    latitude: found?.lat,
    longitude: found?.lng,
    geocode_status: found ? 'ok' : 'failed',
    geocode_error: found ? null : '地图未找到位置，可补地址后重新解析',
  });
  return found !== null;
}

function recordsIn(list: unknown): Fields[] {
  if (!Array.isArray(list) || !list.every(isFields)) throw badInput('请求内容格式不正确');
  return list.map(camelKeys);
}

function pointOf({ latitude, longitude }: Fields): Point {
  const [lat, lng] = [numberOf(latitude), numberOf(longitude)];
  if (lat === null || lng === null) throw badInput('坐标不正确');
  return { lat, lng };
}

/**
 * Adds missing positions to customers. This doesn't count as an edit, so the time of the last change and the
 * order of the lists stay the same.
 */
function fillPositions(company: Company, user: User, limit: number) {
  const { db } = company;
  const counts = { filled: 0, failed: 0 };
  const lacking = where(
    "NOT coalesce(c.fields ->> 'lat' AND c.fields ->> 'lng', 0) AND c.fields ->> 'address' <> ''",
  );
  for (const { id, address, region } of findCustomers(
    company,
    allOf(customersInScope(company, user), lacking),
  )) {
    if (counts.filled >= limit) break;
    const found = locate(String(address)) ?? locate(`${textOf(region) ?? ''}${address}`);
    counts[found ? 'filled' : 'failed'] += 1;
    if (!found) continue;
    db.update('customers', id, {
      fields: changedFields(db, 'customers', id, { lat: found.lat, lng: found.lng }),
    });
  }
  return counts;
}

export const maps: Family = {
  tables: `
    CREATE TABLE route_entries (
      id TEXT PRIMARY KEY,
      company_name TEXT NOT NULL,
      address TEXT NOT NULL,
      latitude REAL,
      longitude REAL,
      geocode_status TEXT NOT NULL DEFAULT 'pending',
      geocode_error TEXT,
      created_by TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE
    );
  `,
  routes: [
    signedIn.get('/api/v1/map/config', ({ company: { env } }) => ({
      amapWebKey: env.AMAP_WEB_KEY ?? '',
      amapSecurityCode: env.AMAP_SECURITY_CODE ?? '',
    })),

    signedIn.post('/api/v1/map/geocode-backfill', ({ company, user, body }) => {
      const limit = Math.min(numberOf(body.limit) ?? MOST_FILLED, MOST_FILLED);
      return company.db.transaction(() => fillPositions(company, user, limit));
    }),

    signedIn.get('/api/v1/temp-route/list', ({ company, user }) => ({
      rows: entriesOf(company, user),
      scope: company.settings.get('temp_route_scope'),
    })),

    signedIn.post('/api/v1/temp-route/batch', ({ company, user, body }) => {
      const rows = recordsIn(body.rows);
      const keyOf = (name: string, address: string) => JSON.stringify([name, address]);
      const known = new Set(entriesOf(company, user).map((entry) => keyOf(entry.companyName, entry.address)));
      let inserted = 0;
      company.db.transaction(() => {
        for (const row of rows) {
          const [name, address] = [textOf(row.companyName), textOf(row.address) ?? ''];
          if (!name) throw badInput('公司名不能为空');
          if (known.has(keyOf(name, address))) continue;
          known.add(keyOf(name, address));
          addRouteEntry(company, user.id, name, address);
          inserted += 1;
        }
      });
      return { inserted, skipped: rows.length - inserted };
    }),

    signedIn.post('/api/v1/temp-route/resolve', ({ company, user, body }) => {
      const entries = entriesOf(company, user, oneOf('id', textsOf(body.ids)));
      const ok = company.db.transaction(
        () => entries.filter((entry) => resolveRouteEntry(company, entry)).length,
      );
      return { ok, failed: entries.length - ok };
    }),

    signedIn.post('/api/v1/temp-route/distance', ({ body }) => {
      const points = recordsIn(body.points).map(pointOf);
      const segments = points.slice(1).map((to, from) => {
        const distance = Math.round(distanceKm(points[from]!, to) * 1000 * DETOUR);
        return { from, distance, duration: Math.round(distance / METRES_A_SECOND) };
      });
      return { segments };
    }),

    signedIn.delete('/api/v1/temp-route/:id', ({ company, user, params }) => {
      const [entry] = entriesOf(company, user, where('id = ?', params.id));
      if (!entry) throw notFound();
      requirePermission(entry.createdBy === user.id || mayDelete(user));
      company.db.run('DELETE FROM route_entries WHERE id = ?', entry.id);
    }),
  ],
};
