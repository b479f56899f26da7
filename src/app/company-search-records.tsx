export { CompanySearchRecordsScreen as default } from '@/features/lookup/history/CompanySearchRecordsScreen';
