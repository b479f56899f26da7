export { WifiSyncScreen as default } from '@/features/backup/screen/WifiSyncScreen';
