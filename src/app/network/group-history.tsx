export { NetworkGroupHistoryScreen as default } from '@/features/team/account/NetworkGroupHistoryScreen';
