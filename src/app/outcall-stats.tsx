export { OutcallStatsScreen as default } from '@/features/leads/statistics/OutcallStatsScreen';
