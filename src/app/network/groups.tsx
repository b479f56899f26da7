export { NetworkGroupsScreen as default } from '@/features/team/teams/NetworkGroupsScreen';
