export { CustomerDetailPage as default } from '@/customers/detail/CustomerDetailPage';
