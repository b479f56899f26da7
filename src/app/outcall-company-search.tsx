export { OutcallCompanySearchPage as default } from '@/features/leads/registry/OutcallCompanySearchPage';
