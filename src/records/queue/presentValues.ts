import { momentText } from '@/core/lib/dateText';
import { pricingModeLabel } from '@/records/vocabulary/vocabularies';

import type { Body } from './saves';

const POSITION = ['latitude', 'longitude'];

function listIn(text: string): unknown[] | null {
  try {
    const parsed: unknown = text.startsWith('[') ? JSON.parse(text) : null;
    return Array.isArray(parsed) ? parsed : null;
  } catch {
    return null;
  }
}

function wordOf(name: string, value: unknown): string {
  if (POSITION.includes(name)) return value ? '另一个位置' : '';
  if (typeof value === 'boolean') return value ? '是' : '否';
  const text = (typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? '')).trim();
  const list = listIn(text);
  if (list) return list.join('、');
  if (name === 'shop_sign_image') return text && '另一张图片';
  if (/^\d{4}-\d\d-\d\dT/.test(text)) return momentText(text);
  return name === 'pricing_mode' ? pricingModeLabel(text) : text;
}

/** What these fields hold, as people read it; what is empty is named only when all of it is. */
export const presentValues = (names: readonly string[], record: Body): string =>
  [...new Set(names.map((name) => wordOf(name, record[name])))].filter(Boolean).join('、') || '空';
