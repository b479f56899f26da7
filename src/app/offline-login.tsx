export { OfflineLoginScreen as default } from '@/features/accounts/offline/OfflineLoginScreen';
