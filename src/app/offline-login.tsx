export { OfflineLoginScreen as default } from '@/accounts/OfflineLoginScreen';
