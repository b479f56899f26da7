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
  /** The package itself; without one the version has no address to download from. */
  apk?: Buffer;
}

/** What administrators do on their own site. No endpoint leads here: tests and scripts call it. */
export const administration = (company: Company) => ({
  /** Ends all sessions of an account: its phones hear that they were signed out. */
  revokeSessions: (phone: string) => revokeSessions(company, phone),

  /** Gives the account a one-time password, which is answered, and ends its sessions. */
  async resetPassword(phone: string): Promise<string> {
    const password = `Linshi${randomInt(10_000, 100_000)}`;
    await setPassword(company, phone, password, { oneTime: true });
    revokeSessions(company, phone);
    return password;
  },

  /** Lets an account that waits for review in, or leaves it disabled for good. */
  reviewAccount: (phone: string, approve: boolean) =>
    company.db.update('users', phone, { pending_review: false, status: approve ? 'enabled' : 'disabled' }),

  /** Puts a company on the list of those that have signed already. */
  addSignedCompany: (signed: SignedCompany) => addSignedCompany(company, signed),

  /** Grants a deletion that somebody has filed. */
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
