import { lookUp } from '@/records/base/fields';
import { textHash } from '@/records/vocabulary/statusColors';
import type { ColorPair } from '@/ui/basics/theme';

export { parseTags, serializeTags } from '@/records/base/leadTags';

const pair = (bg: string, text: string): ColorPair => ({ bg, text });

const TAG_COLORS: Readonly<Record<string, ColorPair>> = {
  重点跟进: pair('#fef3c7', '#b45309'),
  已报价: pair('#eff6ff', '#1d4ed8'),
  待报价: pair('#f5f3ff', '#6d28d9'),
  需二次拜访: pair('#ecfeff', '#0e7490'),
  已加微信: pair('#ecfdf5', '#047857'),
  联系不上: pair('#f1f5f9', '#475569'),
  已拒绝: pair('#fef2f2', '#dc2626'),
  已签约: pair('#dcfce7', '#15803d'),
  待跟进: pair('#eff6ff', '#2563eb'),
  有意向: pair('#f0fdf4', '#16a34a'),
  无意向: pair('#fef2f2', '#dc2626'),
};

const TAG_PALETTE: readonly ColorPair[] = [
  pair('#eff6ff', '#1d4ed8'),
  pair('#ecfdf5', '#047857'),
  pair('#fff7ed', '#c2410c'),
  pair('#f5f3ff', '#6d28d9'),
  pair('#fdf2f8', '#be185d'),
  pair('#ecfeff', '#0e7490'),
  pair('#fefce8', '#a16207'),
  pair('#f1f5f9', '#334155'),
];

const NO_TAG = pair('#f3f4f6', '#6b7280');

/** Returns a tag's colours, which are the same on every device. */
export const getTagColor = (tag: string | null | undefined): ColorPair =>
  (tag && (lookUp(TAG_COLORS, tag) ?? TAG_PALETTE[textHash(tag) % TAG_PALETTE.length])) || NO_TAG;
