import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { startBackgroundJob } from '@/core/jobs/backgroundJob';
import { todayKey } from '@/core/lib/dateKeys';
import { getAppMode } from '@/core/session/connectionMode';
import { createSessionEndCheck, getNetUser, isNetSessionActive } from '@/core/session/netToken';
import { currentUser, userName, userPhone } from '@/core/session/signedIn';
import { registerMemoryCache } from '@/core/storage/memoryCaches';

/** The administrator's settings for the watermark, which shows the user's name on all screens. */
export interface WatermarkConfig {
  appEnabled: boolean;
  showName: boolean;
  showPhone: boolean;
  phoneMask: 'full' | 'masked';
  showDate: boolean;
  opacity: number;
  fontSize: number;
  /** Rotation in degrees. */
  rotate: number;
  gapX: number;
  gapY: number;
  /** "#" and 3 to 8 hexadecimal digits. */
  color: string;
}

export interface WatermarkWho {
  name: string;
  phone: string;
}

export const WATERMARK_DEFAULT: WatermarkConfig = {
  appEnabled: false,
  showName: true,
  showPhone: true,
  phoneMask: 'masked',
  showDate: true,
  opacity: 0.1,
  fontSize: 13,
  rotate: -22,
  gapX: 220,
  gapY: 140,
  color: '#000000',
};

const FRESH_MS = 300_000;

let cache: { config: WatermarkConfig; at: number } | null = null;
registerMemoryCache(() => (cache = null));

/** Returns null when the backend didn't answer, and in the offline edition. */
export async function getWatermarkConfig(force = false): Promise<WatermarkConfig | null> {
  if (cache && !force && Date.now() - cache.at < FRESH_MS) return cache.config;
  try {
    if ((await getAppMode()) !== 'network') return null;
    const hasEnded = createSessionEndCheck();
    const answer = await apiFetch('/api/v1/settings/watermark_config');
    if (!answer.ok) return null;
    const config = configFrom((await readEnvelope(answer)).data);
    if (!hasEnded()) cache = { config, at: Date.now() };
    return config;
  } catch {
    return null;
  }
}

function configFrom(data: unknown): WatermarkConfig {
  const given = (data ?? {}) as Partial<Record<keyof WatermarkConfig, unknown>>;
  const flag = (name: 'appEnabled' | 'showName' | 'showPhone' | 'showDate') => {
    const value = given[name];
    return typeof value === 'boolean' ? value : WATERMARK_DEFAULT[name];
  };
  const number = (
    name: 'opacity' | 'fontSize' | 'rotate' | 'gapX' | 'gapY',
    lowest: number,
    highest: number,
  ) => {
    const value = given[name] === undefined ? NaN : Number(given[name]);
    return Number.isFinite(value) ? Math.min(highest, Math.max(lowest, value)) : WATERMARK_DEFAULT[name];
  };
  return {
    appEnabled: flag('appEnabled'),
    showName: flag('showName'),
    showPhone: flag('showPhone'),
    phoneMask: given.phoneMask === 'full' ? 'full' : 'masked',
    showDate: flag('showDate'),
    opacity: number('opacity', 0.02, 0.3),
    fontSize: number('fontSize', 10, 28),
    rotate: number('rotate', -90, 0),
    gapX: number('gapX', 80, 600),
    gapY: number('gapY', 60, 500),
    color: /^#[\da-f]{3,8}$/i.test(String(given.color)) ? String(given.color) : WATERMARK_DEFAULT.color,
  };
}

const SHOWN_DIGITS = 4;

export function buildWatermarkText(config: WatermarkConfig, { name, phone }: WatermarkWho): string {
  const isMasked = config.phoneMask === 'masked' && phone.length > SHOWN_DIGITS;
  const parts = [
    config.showName && name,
    config.showPhone && (isMasked ? `****${phone.slice(-SHOWN_DIGITS)}` : phone),
  ].filter(Boolean);
  if (config.showDate && parts.length > 0) parts.push(todayKey());
  return parts.join(' · ');
}

/** Returns the text's colour. Only six-digit colours are supported; for others it is slate. */
export function watermarkColor({ color, opacity }: WatermarkConfig): string {
  const digits = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(color)?.slice(1);
  const [red, green, blue] = digits ? digits.map((pair) => parseInt(pair, 16)) : [15, 23, 42];
  return `rgba(${red}, ${green}, ${blue}, ${opacity})`;
}

/** Returns the signed-in user of the network edition. */
export async function getWatermarkWho(): Promise<WatermarkWho> {
  const user = await getNetUser();
  return { name: user?.realName || user?.nickname || '', phone: user?.phone || '' };
}

const NO_NAMES = ['离线用户', '未设置用户名'];

/** Returns the signed-in user's name and phone number, if need be from the data of the last sign-in. */
async function findWatermarkWho(): Promise<WatermarkWho> {
  const who = await getWatermarkWho();
  if (who.name && who.phone) return who;
  const record = (await currentUser.readStrict()) ?? {};
  const phone = who.phone || (await userPhone.readStrict()) || record.phone || '';
  const storedName = await userName.readStrict();
  const isName = storedName !== phone && !NO_NAMES.includes(storedName);
  return { phone, name: who.name || (isName && storedName) || record.display_name || '' };
}

/** Returns the text to show over the screens now; empty for none, as always in the offline edition. */
export async function currentWatermark(config: WatermarkConfig): Promise<string> {
  if (!config.appEnabled || (await getAppMode()) !== 'network') return '';
  return buildWatermarkText(config, await findWatermarkWho());
}

/** The text is updated this often, since the signed-in user and the date may change. */
const REFRESH_MS = 5_000;

/** Time between requests for the settings until the backend has answered. */
const ASK_AGAIN_MS = 60_000;

/**
 * Keeps the watermark up to date until the returned function is called. The administrator's settings are loaded
 * once per session, so that they also apply to a user who signs in while the app is running.
 */
export function startWatermark(draw: (text: string, config: WatermarkConfig) => void): () => void {
  let config = WATERMARK_DEFAULT;
  let asked = { isOver: () => true, at: 0, isAnswered: false };
  return startBackgroundJob(
    { firstAfterMs: 0, everyMs: REFRESH_MS, onForeground: true, onNetworkBack: true },
    async (isStopped, occasion) => {
      const isDue = occasion === 'network' || Date.now() - asked.at >= ASK_AGAIN_MS;
      if ((asked.isOver() || (!asked.isAnswered && isDue)) && (await isNetSessionActive())) {
        const isOver = createSessionEndCheck();
        const at = Date.now();
        const answer = await getWatermarkConfig();
        asked = { isOver, at, isAnswered: answer !== null };
        config = answer ?? config;
      }
      const text = await currentWatermark(config);
      if (!isStopped()) draw(text, config);
    },
  );
}
