import { momentText } from '@/core/lib/dateText';
import { readStoredList } from '@/records/base/fields';
import { pricingModeLabel } from '@/records/vocabulary/vocabularies';

import type { ComparisonRules } from './parts';
import type { Body } from './saves';

const POSITION = ['latitude', 'longitude'];

function wordOf(name: string, value: unknown): string {
  if (POSITION.includes(name)) return value ? '新位置' : '';
  if (typeof value === 'boolean') return value ? '是' : '否';
  const text = (typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? '')).trim();
  const list = readStoredList(text);
  if (list) return list.join('、');
  if (name === 'shop_sign_image') return text && '另一张图片';
  if (/^\d{4}-\d\d-\d\dT/.test(text)) return momentText(text);
  return name === 'pricing_mode' ? pricingModeLabel(text) : text;
}

/**
 * Describes fields as users know them: each title, joined by `link` with the value. Fields without a title,
 * such as amounts that the app calculates from a typed one, are only included if there are no others.
 */
export function presentValues(
  names: readonly string[],
  record: Body,
  { titleOf }: ComparisonRules,
  link = ' ',
): string[] {
  const known = names.filter(titleOf);
  const texts = (known.length > 0 ? known : names).map(
    (name) => `${titleOf(name) ?? '资料'}${link}${wordOf(name, record[name]) || '空'}`,
  );
  return [...new Set(texts)];
}
