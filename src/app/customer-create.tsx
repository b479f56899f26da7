export { CustomerCreatePage as default } from '@/customers/form/CustomerCreatePage';
