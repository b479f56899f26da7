export { FuelCostHistoryPage as default } from '@/features/driving/history/FuelCostHistoryPage';
