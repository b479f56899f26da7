import { randomInt } from 'node:crypto';

import { setPassword } from './accounts/accounts';
import { revokeSessions } from './accounts/sessions';
import type { Company } from './base/company';
import { addSignedCompany, type SignedCompany } from './customers/duplicateRoutes';
import { deleteDrivingRecord } from './driving/routes';
import { sendMessage } from './messages/records';
import type { SettingKey, SettingValue } from './settings/records';

interface NewVersion {
  version: string;
  code: number;
  notes?: string;
  force?: boolean;
  browserDownload?: boolean;
  /** The installation package. Without it, the version has no download address. */
  apk?: Buffer;
}

/** Returns the actions of administrators that have no endpoint. Tests and scripts call them. */
export const administration = (company: Company) => ({
  /** Revokes all sessions of an account, so that its phones are signed out. */
  revokeSessions: (phone: string) => revokeSessions(company, phone),

  /** Sets and returns a one-time password, and revokes the account's sessions. */
  async resetPassword(phone: string): Promise<string> {
    const password = `Linshi${randomInt(10_000, 100_000)}`;
    await setPassword(company, phone, password, { oneTime: true });
    revokeSessions(company, phone);
    return password;
  },

  /** Approves an account awaiting review, or leaves it disabled. */
  reviewAccount: (phone: string, approve: boolean) =>
    company.db.update('users', phone, { pending_review: false, status: approve ? 'enabled' : 'disabled' }),

  /** Puts a company on the list of those that have signed already. */
  addSignedCompany: (signed: SignedCompany) => addSignedCompany(company, signed),

  /** Approves a requested deletion. */
  confirmDrivingDeletion(recordId: string): void {
    const filed = company.db.one<{ by: string }>(
      'SELECT deletion_asked_by AS by FROM driving_records WHERE id = ? AND deletion_asked_by IS NOT NULL',
      recordId,
    );
    if (filed) deleteDrivingRecord(company, recordId, filed.by);
  },

  sendBroadcast: (title: string, content: string) =>
    sendMessage(company, 'everybody', { type: 'system', title, content }),

  /** Offers a version to the app. One with the same code is replaced. */
  publishVersion({ apk, ...version }: NewVersion): void {
    const file = apk && company.files.save(apk, 'apk');
    company.db.run('DELETE FROM app_versions WHERE code = ?', version.code);
    company.db.insert('app_versions', {
      code: version.code,
      version: version.version,
      notes: version.notes ?? '',
      force: version.force ?? false,
      browser_download: version.browserDownload ?? false,
      apk_url: file?.url ?? '',
      file_size: file?.size ?? 0,
      enabled: true,
    });
  },

  setSetting: <Key extends SettingKey>(key: Key, value: Partial<SettingValue<Key>> | SettingValue<Key>) =>
    company.settings.set(key, value),
});
