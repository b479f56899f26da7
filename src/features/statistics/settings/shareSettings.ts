import { chineseDate, chineseDateWithWeekday } from '@/core/lib/dateText';

import { mergeWithDefaults, storedRecord, type SwitchOf } from './storedRecord';

/** Settings of the text that the statistics tab shares. They belong to the phone, not to a user. */

export const SHARE_SCHEMA_VERSION = 2;

export const DEFAULT_SHARE_SETTINGS = {
  title: '工作统计',
  /** "today", "short" or "full"; "none" is also understood. */
  dateFormat: 'full',
  showVisitCount: true,
  showDate: true,
  showSummary: true,
  showCustomerName: true,
  showContactName: true,
  showPhone: true,
  showAddress: false,
  showCustomerStatus: true,
  showVisitType: true,
  showVisitContent: true,
  showVisitTime: true,
  showNotes: false,
  showPhotos: true,
  showContractInfo: true,
  showCompetitorInfo: true,
  showPricingInfo: true,
  showStatusSummary: true,
  showVisitTypeSummary: true,
  showStatusLabel: true,
  showVisitLabel: true,
  showContentLabel: true,
  /** Width and font size only affect the preview on the settings screen. */
  maxWidth: 400,
  fontSize: 14,
  /** The compact summary takes the place of the classic text and of the template. */
  compactMode: false,
  businessManagers: '',
  showBlankLine: true,
  /** These three are reserved: always written, never read. */
  compactCompanies: '',
  compactNotes: '',
  tomorrowPlan: '',
  compactShowTotalVisit: true,
  compactShowRemark: true,
  compactShowSigningWhenZero: true,
  showFooter: true,
  footerText: 'Kelvane · 客户管理',
  schemaVersion: SHARE_SCHEMA_VERSION,
};

export type ShareSettings = typeof DEFAULT_SHARE_SETTINGS;

/** Formats a day key in the chosen date format. */
export function dayInFormat(day: string, dateFormat: string): string {
  if (dateFormat === 'full') return chineseDateWithWeekday(day);
  return dateFormat === 'short' ? day : chineseDate(day).replace(/^\d+年/, '');
}

export type ShareSwitch = SwitchOf<ShareSettings>;

/** Settings that the tab uses when none are stored. */
export const TAB_SHARE_SETTINGS: ShareSettings = {
  ...DEFAULT_SHARE_SETTINGS,
  showCompetitorInfo: false,
  showPricingInfo: false,
};

/** Once any settings are stored, the tab treats these switches like the others: on, unless stored as off. */
const ON_WITH_A_RECORD = { showAddress: true, showNotes: true, showCompetitorInfo: true };

const entry = storedRecord('@share_settings');

export const writeShareSettings = (settings: ShareSettings): Promise<void> => entry.write(settings);

/** Reads the settings for the settings screen. Throws when the record can't be read. */
export async function readShareSettings(): Promise<ShareSettings> {
  const stored = await entry.readStrict();
  const settings = mergeWithDefaults(DEFAULT_SHARE_SETTINGS, stored);
  if (stored?.schemaVersion === SHARE_SCHEMA_VERSION) return settings;
  const { compactShowRemark, compactShowTotalVisit, schemaVersion } = DEFAULT_SHARE_SETTINGS;
  return { ...settings, compactShowRemark, compactShowTotalVisit, schemaVersion };
}

/**
 * Reads the settings for sharing, whose title and footer are never empty. Throws when the record can't be read.
 */
export async function loadShareSettings(): Promise<ShareSettings> {
  const stored = await entry.readStrict();
  if (!stored) return TAB_SHARE_SETTINGS;
  const settings = mergeWithDefaults({ ...TAB_SHARE_SETTINGS, ...ON_WITH_A_RECORD }, stored);
  return {
    ...settings,
    title: settings.title || TAB_SHARE_SETTINGS.title,
    footerText: settings.footerText || TAB_SHARE_SETTINGS.footerText,
  };
}
