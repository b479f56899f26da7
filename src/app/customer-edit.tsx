export { CustomerEditPage as default } from '@/customers/form/CustomerEditPage';
