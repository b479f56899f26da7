import { askBackend, BASE } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { appBuildNumber, appVersionName } from '@/platform/deviceInfo';

export interface UpdateCheckResult {
  /** The backend has answered. */
  ok: boolean;
  networkError: boolean;
  updateAvailable: boolean;
  /** The backend no longer works with the installed version. */
  force: boolean;
  localVersionCode: number;
  latestVersion: string;
  notes: string;
  /** As the backend gave it: absolute, or a path on the backend; see `resolveApkUrl`. */
  apkUrl: string;
  /** The backend's switch for updates by the app itself. */
  enabled: boolean;
  /** The package is to be downloaded in the browser. */
  browserDownload: boolean;
  /** Size in bytes; 0 when unknown. */
  fileSize: number;
}

/** Digits of major, minor and patch; what follows them (-beta) does not count. */
const VERSION_NAME = /^(\d+)\.(\d+)(?:\.(\d+))?/;

const versionParts = (name: string): string[] => {
  const [, major, minor, patch] = VERSION_NAME.exec(name.trim()) ?? [];
  return [major ?? '0', minor ?? '0', patch ?? '0'];
};

export const versionNameToCode = (name: string): number => Number(versionParts(name).join(''));

/** Returns a number below 0 when `a` is older than `b`. */
export function compareVersionNames(a: string, b: string): number {
  const others = versionParts(b).map(Number);
  const differences = versionParts(a).map((part, index) => Number(part) - (others[index] ?? 0));
  return differences.find((difference) => difference !== 0) ?? 0;
}

export const getLocalVersionName = (): string => appVersionName() || '1.0.0';

export function getLocalVersionCode(): number {
  const build = appBuildNumber();
  return (/^\d+$/.test(build) && Number(build)) || versionNameToCode(getLocalVersionName());
}

/** Returns the full address of a package; an empty string stays empty. */
export function resolveApkUrl(address: string): string {
  if (!address || /^https?:\/\//i.test(address)) return address;
  return `${BASE}${address.startsWith('/') ? '' : '/'}${address}`;
}

interface Offer {
  latestVersionCode?: unknown;
  latestVersion?: unknown;
  updateAvailable?: unknown;
  force?: unknown;
  notes?: unknown;
  apkUrl?: unknown;
  enabled?: unknown;
  browserDownload?: unknown;
  fileSize?: unknown;
}

const text = (value: unknown) => (value == null ? '' : String(value));

/** Asks for a newer version, in both editions and without a sign-in. Never fails. */
export async function checkAppUpdate(): Promise<UpdateCheckResult> {
  const localVersionCode = getLocalVersionCode();
  const offer = await askForOffer(localVersionCode);
  const latestCode = Number(offer?.latestVersionCode) || 0;
  const latestVersion = text(offer?.latestVersion);
  const isCurrent =
    (latestCode > 0 && localVersionCode >= latestCode) ||
    (latestVersion !== '' && compareVersionNames(getLocalVersionName(), latestVersion) >= 0);
  return {
    ok: offer !== null,
    networkError: offer === null,
    updateAvailable: offer?.updateAvailable === true && !isCurrent,
    force: offer?.force === true && !isCurrent,
    localVersionCode,
    latestVersion,
    notes: text(offer?.notes),
    apkUrl: text(offer?.apkUrl),
    enabled: offer?.enabled === true,
    browserDownload: offer?.browserDownload === true,
    fileSize: Number(offer?.fileSize) || 0,
  };
}

/** Returns null if the request fails. */
async function askForOffer(localVersionCode: number): Promise<Offer | null> {
  try {
    const answer = await askBackend(`/api/v1/app/check-update?versionCode=${localVersionCode}`, {
      headers: { 'Content-Type': 'application/json' },
    });
    return answer.ok ? ((await readEnvelope<Offer | null>(answer)).data ?? {}) : null;
  } catch {
    return null;
  }
}
