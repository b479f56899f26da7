export { NetworkTeamMembersScreen as default } from '@/features/team/members/memberScreens';
