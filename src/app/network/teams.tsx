export { NetworkTeamsScreen as default } from '@/features/team/teams/NetworkTeamsScreen';
