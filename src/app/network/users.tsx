export { NetworkUsersScreen as default } from '@/features/team/users/NetworkUsersScreen';
