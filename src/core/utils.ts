import { ASSET_BASE } from '@/config';
import { openLink } from '@/platform/linking';

import { toLocalDateKey, twoDigits } from './dateKeys';

/** Shows the number in the phone's dialler. */
export async function makePhoneCall(number: string | null | undefined): Promise<void> {
  if (!number) return;
  await openLink(`tel:${number.replace(/[\s\-()]/g, '')}`);
}

export function buildAssetUrl(
  path: string | null | undefined,
  width?: number,
  height?: number,
): string | undefined {
  if (!path) return undefined;
  if (/^https?:\/\//i.test(path)) return path;
  const address = `${ASSET_BASE}/${path.replace(/^\//, '')}`;
  const size = [width ? `w=${Math.trunc(width)}` : '', height ? `h=${Math.trunc(height)}` : ''].filter(
    Boolean,
  );
  if (size.length === 0) return address;
  return `${address}${address.includes('?') ? '&' : '?'}${size.join('&')}`;
}

/** A server time stamp with a fraction of a second as "YYYY-MM-DD HH:mm:ss" local time; other texts unchanged. */
export function convertToLocalTimeStr<Text extends string | null | undefined>(text: Text): Text | string {
  const parts = /^(\d{4}-\d{2}-\d{2}T\d{2}:\d{2}:\d{2})\.(\d{1,6})\d*(.*)$/.exec(text ?? '');
  if (!parts) return text;
  const [, moment, fraction = '', zone = ''] = parts;
  const date = new Date(`${moment}.${fraction.slice(0, 3)}${zone || 'Z'}`);
  if (Number.isNaN(date.getTime())) return text;
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(twoDigits).join(':');
  return `${toLocalDateKey(date)} ${time}`;
}

export interface UploadPart {
  uri: string;
  type: string;
  name: string;
}

export async function createFormDataFile(uri: string, name: string, type: string): Promise<UploadPart> {
  return { uri, type, name };
}
