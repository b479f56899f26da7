export { CustomerStatsDetailScreen as default } from '@/features/statistics/details/CustomerStatsDetailScreen';
