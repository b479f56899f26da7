export { FuelCostRecordDetailPage as default } from '@/features/driving/detail/FuelCostRecordDetailPage';
