export { CustomerPage as default } from '@/features/customers/list/CustomerPage';
