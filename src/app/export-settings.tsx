export { ExportSettingsPage as default } from '@/features/statistics/settings/image/ExportSettingsPage';
