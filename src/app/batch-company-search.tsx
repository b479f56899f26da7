export { BatchCompanySearchScreen as default } from '@/features/lookup/batch/BatchCompanySearchScreen';
