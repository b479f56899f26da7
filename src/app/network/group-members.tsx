export { NetworkGroupMembersScreen as default } from '@/features/team/members/memberScreens';
