export { NetworkTeamContactsScreen as default } from '@/features/team/members/NetworkTeamContactsScreen';
