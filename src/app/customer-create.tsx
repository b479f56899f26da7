export { CustomerCreatePage as default } from '@/features/customers/form/CustomerCreatePage';
