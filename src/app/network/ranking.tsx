export { NetworkRankingScreen as default } from '@/features/statistics/ranking/NetworkRankingScreen';
