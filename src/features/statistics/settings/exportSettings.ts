import { mergeWithDefaults, storedRecord, type SwitchOf } from './storedRecord';
import { TEMPLATE_THEMES, type TemplateKey } from './templateThemes';

/**
 * Settings of the report image. While the switch of a block is off, the other switches of the block have no
 * effect, but keep their values.
 */
export const DEFAULT_EXPORT_SETTINGS = {
  template: 'classic-blue' as TemplateKey,
  imageFormat: 'png' as 'png' | 'jpeg',
  imageQuality: 'high' as 'low' | 'medium' | 'high',
  imageSize: 'standard' as 'compact' | 'standard' | 'wide',

  showHeader: true,
  showTitle: true,
  showDateRange: true,

  showStatsSection: true,
  showTotalCustomers: true,
  showOnsiteVisits: true,
  showPhoneVisits: true,
  showPendingFollowup: true,
  showSigned: true,
  showInterested: true,
  showNotInterested: true,

  showCustomerDetails: true,
  showCustomerName: true,
  showContactName: true,
  showPhone: true,
  showAddress: true,
  showVisitType: true,
  showVisitTime: true,
  showVisitStatus: true,
  showVisitContent: true,
  showVisitNote: true,
  showContractProcess: true,
  showContractPrice: true,
  showCompetitorName: true,
  showCompetitorPrice: true,
  showPhotos: true,

  showFooter: true,
  showGeneratedBy: true,
};

export type ExportSettings = typeof DEFAULT_EXPORT_SETTINGS;
export type ExportSwitch = SwitchOf<ExportSettings>;

const entry = storedRecord('export_settings');

export const writeExportSettings = (settings: ExportSettings): Promise<void> => entry.write(settings);

/**
 * Reads the settings, with a `template` that exists in `TEMPLATE_THEMES`. Throws when the record can't be read.
 */
export async function readExportSettings(): Promise<ExportSettings> {
  const settings = mergeWithDefaults(DEFAULT_EXPORT_SETTINGS, await entry.readStrict());
  const isKnown = Object.hasOwn(TEMPLATE_THEMES, settings.template);
  return isKnown ? settings : { ...settings, template: DEFAULT_EXPORT_SETTINGS.template };
}
