import type { TextStyle, ViewStyle } from 'react-native';

import { systemFont } from '@/platform/fonts';

/**
 * `strong`: text and filled buttons. `bright`: icons, dots, bars and borders, never small text. `tint`: the
 * background behind `strong`.
 */
export type Hue = { strong: string; bright: string; tint: string };

export const hues = {
  primary: { strong: '#2563EB', bright: '#3B82F6', tint: '#EFF6FF' },
  success: { strong: '#15803D', bright: '#16A34A', tint: '#DCFCE7' },
  warning: { strong: '#B45309', bright: '#F59E0B', tint: '#FFFBEB' },
  danger: { strong: '#DC2626', bright: '#EF4444', tint: '#FEF2F2' },
  orange: { strong: '#C2410C', bright: '#EA580C', tint: '#FFF7ED' },
  purple: { strong: '#6D28D9', bright: '#8B5CF6', tint: '#F5F3FF' },
  cyan: { strong: '#0E7490', bright: '#0891B2', tint: '#ECFEFF' },
  neutral: { strong: '#4B5563', bright: '#9CA3AF', tint: '#F3F4F6' },
} as const satisfies Record<string, Hue>;

export type Tone = keyof typeof hues;

export const colors = {
  page: '#F3F4F6',
  surface: '#FFFFFF',
  border: '#E5E7EB',
  text: '#111827',
  textSecondary: '#4B5563',
  /** Labels and placeholders. */
  textMuted: '#6B7280',
  /** Too pale for text that carries information. */
  disabled: '#9CA3AF',
  onStrong: '#FFFFFF',
  /** Background of a pressed row or card. */
  pressed: '#F9FAFB',
  /** Background behind the camera preview. */
  picture: '#000000',
} as const;

/** Backdrops that darken the screen behind an overlay. */
export const dim = {
  dialog: 'rgba(0, 0, 0, 0.5)',
  busy: 'rgba(0, 0, 0, 0.35)',
  busyLight: 'rgba(0, 0, 0, 0.3)',
  picture: 'rgba(0, 0, 0, 0.92)',
  pictureDark: 'rgba(0, 0, 0, 0.95)',
  pictureLight: 'rgba(0, 0, 0, 0.9)',
} as const;

export const space = { xs: 4, s: 8, m: 12, l: 16, xl: 24, xxl: 32 } as const;

export const radius = { badge: 6, field: 10, card: 12, sheet: 16, pill: 999 } as const;

/** Minimum height and width of a touch target. */
export const MIN_TOUCH_SIZE = 44;

/** Free space at the end of lists beneath one floating button; for a column of them see `fabClearance`. */
export const FAB_CLEARANCE = 144;

export const shadow = {
  float: { boxShadow: '0 2px 8px rgba(0, 0, 0, 0.18)' },
  sheet: { boxShadow: '0 8px 24px rgba(0, 0, 0, 0.2)' },
} as const satisfies Record<string, ViewStyle>;

function type(fontSize: number, lineHeight: number, fontWeight: '400' | '600' = '400') {
  return { ...systemFont, fontSize, lineHeight, fontWeight } as const;
}

export const textStyles = {
  count: type(10, 14, '600'),
  caption: type(12, 16),
  small: type(13, 18),
  badge: type(13, 18, '600'),
  body: type(15, 22),
  field: type(16, 22),
  emphasis: type(16, 22, '600'),
  title: type(18, 24, '600'),
  heading: type(22, 28, '600'),
  figure: type(24, 30, '600'),
  figureLarge: type(36, 42, '600'),
} as const satisfies Record<string, TextStyle>;

export type TextVariant = keyof typeof textStyles;

/**
 * Style of text inputs, without a line height, since Android would draw the text off-centre, and without the
 * browser's focus outline.
 */
export const inputTextStyle = {
  ...systemFont,
  fontSize: textStyles.field.fontSize,
  color: colors.text,
  outlineStyle: 'solid',
  outlineWidth: 0,
} as const satisfies TextStyle;

/** How far the system's type size may enlarge the app's texts. */
export const MAX_FONT_SCALE = 1.3;

export const iconSize = { row: 16, button: 20, tab: 24, empty: 48 } as const;

/** Background and text colour. */
export type ColorPair = { bg: string; text: string };

/** Individual colours that don't belong to one of the `hues`. */
export const fixed = {
  /** Active tab, call charts, phone visits, visits in the timeline, and the ring around today. */
  blue: '#1890FF',
  /** Calls marked "未接通". */
  red: '#FF4D4F',
  /** On-site visits in the visit form, "录入客户" in the timeline. */
  green: '#52C41A',
  /** Days with reminders, and the ring around the selected day. */
  calendarDay: '#22C55E',
  calendarChosen: '#15803D',
  /** Numbered stops and lines on maps, on-site follow-ups of leads, edits in the cost history. */
  route: '#3B82F6',
  tabInactive: '#9CA3AF',
  tabCount: { bg: '#EF4444', text: '#FFFFFF' },
  /** Background gradient of the first-start agreement, from top to bottom. */
  agreement: ['#0EA5E9', '#0284C7', '#0369A1'],
  /** The agreement's consent button while disabled. */
  agreementOff: '#BAE6FD',
  /** Background around the splash image. */
  start: '#4494CB',
} as const;

/** Colours of appointment and reminder statuses. */
export const taskStatusColors = {
  waiting: { bg: '#FEF3C7', text: '#92400E' },
  over: { bg: '#FEE2E2', text: '#991B1B' },
  done: { bg: '#DCFCE7', text: '#166534' },
  cancelled: { bg: '#F3F4F6', text: '#6B7280' },
} as const satisfies Record<string, ColorPair>;

/** Colours of requests and accounts: pending, approved, rejected. */
export const decisionColors = {
  open: { bg: '#FEF9C3', text: '#A16207' },
  yes: { bg: '#DCFCE7', text: '#16A34A' },
  no: { bg: '#FEE2E2', text: '#DC2626' },
} as const satisfies Record<string, ColorPair>;

const expirySteps = [
  { below: 0, color: '#7F1D1D' },
  { below: 4, color: '#DC2626' },
  { below: 8, color: '#EA580C' },
  { below: 31, color: '#F59E0B' },
  { below: Infinity, color: '#10B981' },
];

/** Returns the badge colours for a number of days left; null means that there is no date. */
export function expiryColors(days: number | null): ColorPair {
  const text = days == null ? '#9CA3AF' : (expirySteps.find((step) => days < step.below)?.color ?? '#9CA3AF');
  return { bg: `${text}20`, text };
}

/** Buttons of message dialogs. */
export const dialogButtonColors = {
  default: { bg: '#EFF6FF', text: '#2563EB' },
  destructive: { bg: '#FEF2F2', text: '#DC2626' },
  cancel: { bg: '#F3F4F6', text: '#6B7280' },
} as const satisfies Record<string, ColorPair>;

/** Icon, button colour and icon background of each alert type. */
export const alertStyles = {
  success: { icon: 'circle-check', text: '#10B981', bg: '#D1FAE5' },
  error: { icon: 'circle-xmark', text: '#EF4444', bg: '#FEE2E2' },
  warning: { icon: 'triangle-exclamation', text: '#F59E0B', bg: '#FEF3C7' },
  info: { icon: 'circle-info', text: '#3B82F6', bg: '#DBEAFE' },
  confirm: { icon: 'circle-question', text: '#6366F1', bg: '#E0E7FF' },
  delete: { icon: 'trash-can', text: '#EF4444', bg: '#FEE2E2' },
} as const;
