export { NetworkAccountPage as default } from '@/features/team/account/NetworkAccountPage';
