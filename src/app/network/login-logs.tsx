export { NetworkLoginLogsScreen as default } from '@/features/team/account/NetworkLoginLogsScreen';
