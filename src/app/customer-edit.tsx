export { CustomerEditPage as default } from '@/features/customers/form/CustomerEditPage';
