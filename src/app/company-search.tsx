export { CompanySearchScreen as default } from '@/features/lookup/search/CompanySearchScreen';
