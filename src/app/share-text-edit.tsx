export { ShareTextEditPage as default } from '@/features/statistics/settings/share/ShareTextEditPage';
