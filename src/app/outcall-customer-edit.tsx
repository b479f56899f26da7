export { OutcallCustomerEditPage as default } from '@/features/leads/detail/OutcallCustomerEditPage';
