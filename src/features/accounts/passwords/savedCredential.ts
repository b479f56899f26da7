import { authenticateWithBiometric } from '@/core/lock/appLock';
import { secureGet, secureRemove, secureSet } from '@/core/storage/secureStore';

/**
 * Phone number and password of the last sign-in to the network edition, kept in the phone's secure store. They
 * are only returned after a fingerprint or screen lock check. There is one entry per phone; signing out doesn't
 * remove it.
 */
export interface SavedCredential {
  phone: string;
  password: string;
  /** Epoch milliseconds. */
  savedAt: number;
}

const CREDENTIAL_KEY = 'net_saved_credential_v1';
const SWITCH_KEY = 'net_save_password_enabled';

/** Tells whether this build includes a secure store. */
export const credentialStorageAvailable = (): boolean => true;

/** Tells whether passwords are saved: yes, unless the user has switched that off. */
export const isSavePasswordEnabled = async (): Promise<boolean> => (await secureGet(SWITCH_KEY)) !== '0';

export async function setSavePasswordEnabled(on: boolean): Promise<void> {
  await secureSet(SWITCH_KEY, on ? '1' : '0');
  if (!on) await clearSavedCredential();
}

/** Replaces the previous credential. If the secure store fails, nothing is saved. */
export async function saveCredential(phone: string, password: string): Promise<void> {
  if (!phone || !password || !(await isSavePasswordEnabled())) return;
  const credential: SavedCredential = { phone: phone.trim(), password, savedAt: Date.now() };
  await secureSet(CREDENTIAL_KEY, JSON.stringify(credential));
}

async function read(): Promise<SavedCredential | null> {
  try {
    const credential = JSON.parse((await secureGet(CREDENTIAL_KEY)) ?? 'null') as SavedCredential | null;
    return credential?.phone && credential.password ? credential : null;
  } catch {
    return null;
  }
}

export const hasSavedCredential = async (): Promise<boolean> => (await read()) !== null;

/** Returns null when the user wasn't verified or nothing is saved. */
export const readCredentialUnlocked = async (): Promise<SavedCredential | null> =>
  (await authenticateWithBiometric('验证身份以自动填充密码')) ? read() : null;

export const clearSavedCredential = (): Promise<void> => secureRemove(CREDENTIAL_KEY);
