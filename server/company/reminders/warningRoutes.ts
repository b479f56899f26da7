import type { User } from '../accounts/users';
import type { Company } from '../base/company';
import { type Fields, flagOf, numberOf } from '../base/values';
import type { Family } from '../http/family';
import { badInput } from '../http/refusal';
import { signedIn } from '../http/routes';

const DEFAULTS = {
  renewalEnabled: true,
  renewalDays: 30,
  contractEnabled: true,
  contractDays: 60,
  notificationEnabled: true,
};

function settingsOf({ db }: Company, user: User): Fields {
  const row = db.one<{ settings: string }>(
    'SELECT settings FROM contract_warnings WHERE user_id = ?',
    user.id,
  );
  return { ...DEFAULTS, ...(row && (JSON.parse(row.settings) as Fields)) };
}

function daysOf(sent: unknown): number | null {
  const days = numberOf(sent);
  return days !== null && Number.isInteger(days) && days >= 0 ? days : null;
}

/** Validates the changed settings. Clearing a field restores its default. */
function changesIn(body: Fields): Fields {
  const changes: Fields = {};
  for (const [name, usual] of Object.entries(DEFAULTS)) {
    const sent = body[name];
    if (sent === undefined) continue;
    const read = typeof usual === 'boolean' ? flagOf : daysOf;
    changes[name] = sent === null || sent === '' ? usual : read(sent);
    if (changes[name] === null) throw badInput('预警配置不正确');
  }
  return changes;
}

/** How many days before a renewal or the end of a contract each person wants to be warned. */
export const contractWarnings: Family = {
  tables: `
    CREATE TABLE contract_warnings (
      user_id TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE,
      settings TEXT NOT NULL
    ) WITHOUT ROWID;
  `,

  routes: [
    signedIn.get('/api/v1/contract-warnings/settings', ({ company, user }) => settingsOf(company, user)),

    signedIn.put('/api/v1/contract-warnings/settings', ({ company, user, body }) => {
      const settings = { ...settingsOf(company, user), ...changesIn(body) };
      company.db.run('INSERT OR REPLACE INTO contract_warnings VALUES (?, ?)', user.id, settings);
      return settings;
    }),
  ],
};
