export { FuelCostPage as default } from '@/features/driving/list/FuelCostPage';
