import { overDefaults, storedRecord, type SwitchOf } from './storedRecord';
import { TEMPLATE_THEMES, type TemplateKey } from './templateThemes';

/** How the report image is to look. A switch keeps its value while that of its block is off, but has no effect. */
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

/** Its `template` always names one of `TEMPLATE_THEMES`. Fails when the record cannot be read. */
export async function readExportSettings(): Promise<ExportSettings> {
  const settings = overDefaults(DEFAULT_EXPORT_SETTINGS, await entry.readStrict());
  const isKnown = Object.hasOwn(TEMPLATE_THEMES, settings.template);
  return isKnown ? settings : { ...settings, template: DEFAULT_EXPORT_SETTINGS.template };
}
