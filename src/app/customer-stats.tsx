export { CustomerStatsScreen as default } from '@/features/statistics/details/counters/CustomerStatsScreen';
