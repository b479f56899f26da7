export { OutcallCustomerDetailPage as default } from '@/features/leads/detail/OutcallCustomerDetailPage';
