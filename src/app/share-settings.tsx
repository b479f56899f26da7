export { ShareSettingsPage as default } from '@/features/statistics/settings/share/ShareSettingsPage';
