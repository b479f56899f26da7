export { StatsPage as default } from '@/features/statistics/tab/StatsPage';
