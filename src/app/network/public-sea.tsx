export { PublicSeaScreen as default } from '@/features/team/sea/PublicSeaScreen';
