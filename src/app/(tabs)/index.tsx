export { CustomerPage as default } from '@/customers/list/CustomerPage';
