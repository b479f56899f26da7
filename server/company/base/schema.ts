import { createHash } from 'node:crypto';

import type { Family } from '../http/family';
import type { Store } from './store';

/**
 * Tables that every family may read: people, teams, sessions, settings, messages. Tables of one family stand
 * in that family's file. Columns named `…_at` hold epoch milliseconds of the service's clock; times sent by a
 * client are TEXT.
 */
const commonTables = `
  CREATE TABLE teams (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL UNIQUE,
    description TEXT,
    owner_user_id TEXT,
    created_at INTEGER NOT NULL
  );
  CREATE TABLE team_groups (
    id TEXT PRIMARY KEY,
    team_id TEXT NOT NULL REFERENCES teams (id) ON DELETE CASCADE,
    name TEXT NOT NULL,
    description TEXT,
    created_at INTEGER NOT NULL,
    UNIQUE (team_id, name)
  );

  -- id is the phone number. An account waiting for review is disabled and has pending_review set.
  CREATE TABLE users (
    id TEXT PRIMARY KEY,
    display_name TEXT,
    real_name TEXT,
    role TEXT NOT NULL DEFAULT 'user',
    status TEXT NOT NULL DEFAULT 'enabled',
    view_scope TEXT NOT NULL DEFAULT 'self',
    can_export INTEGER NOT NULL DEFAULT 0,
    can_delete INTEGER NOT NULL DEFAULT 0,
    team_id TEXT REFERENCES teams (id) ON DELETE SET NULL,
    group_id TEXT REFERENCES team_groups (id) ON DELETE SET NULL,
    must_change_password INTEGER NOT NULL DEFAULT 0,
    password_hashes TEXT NOT NULL, -- JSON list, the present one first
    pending_review INTEGER NOT NULL DEFAULT 0,
    temp_password_used INTEGER NOT NULL DEFAULT 0,
    bound_device TEXT,
    allowed_area TEXT, -- JSON {lng, lat, radiusKm}
    last_lng REAL,
    last_lat REAL,
    last_located_at INTEGER,
    app_opens INTEGER NOT NULL DEFAULT 0,
    last_open_at INTEGER,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX users_by_team ON users (team_id);
  CREATE INDEX users_by_group ON users (group_id);

  CREATE TABLE sessions (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    refresh_hash TEXT NOT NULL UNIQUE,
    expires_at INTEGER NOT NULL,
    revoked INTEGER NOT NULL DEFAULT 0,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX sessions_by_user ON sessions (user_id);
  CREATE TABLE access_tokens (
    hash TEXT PRIMARY KEY,
    session_id TEXT NOT NULL REFERENCES sessions (id) ON DELETE CASCADE,
    expires_at INTEGER NOT NULL
  ) WITHOUT ROWID;
  CREATE INDEX access_tokens_by_session ON access_tokens (session_id);

  CREATE TABLE group_history (
    id TEXT PRIMARY KEY,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    change_type TEXT NOT NULL,
    team_name TEXT,
    group_name TEXT,
    member_count INTEGER,
    note TEXT,
    from_at INTEGER NOT NULL,
    until_at INTEGER
  );
  CREATE INDEX group_history_by_user ON group_history (user_id, from_at);

  CREATE TABLE settings (key TEXT PRIMARY KEY, value TEXT NOT NULL) WITHOUT ROWID;

  -- user_id is null for a broadcast. What one reader has read or deleted stays unread and there for the others.
  CREATE TABLE messages (
    id TEXT PRIMARY KEY,
    user_id TEXT REFERENCES users (id) ON DELETE CASCADE,
    type TEXT NOT NULL,
    title TEXT NOT NULL,
    content TEXT NOT NULL,
    customer_id TEXT,
    created_at INTEGER NOT NULL
  );
  CREATE INDEX messages_by_user ON messages (user_id, created_at);
  CREATE TABLE message_marks (
    message_id TEXT NOT NULL REFERENCES messages (id) ON DELETE CASCADE,
    user_id TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    read INTEGER NOT NULL DEFAULT 0,
    deleted INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (message_id, user_id)
  ) WITHOUT ROWID;
`;

const tablesOf = (families: readonly Family[]) =>
  [commonTables, ...families.map(({ tables }) => tables ?? '')].join('\n');

/** Returns a number that changes with the table definitions. A database with another version can't be used. */
export const schemaVersion = (families: readonly Family[]): number =>
  createHash('sha256').update(tablesOf(families)).digest().readUInt32BE() >>> 1;

/** Makes the tables in an empty database. */
export function createTables(db: Store, families: readonly Family[]): void {
  db.transaction(() => {
    db.sqlite.exec(tablesOf(families));
    db.sqlite.pragma(`user_version = ${schemaVersion(families)}`);
  });
}
