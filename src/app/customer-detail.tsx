export { CustomerDetailPage as default } from '@/features/customers/detail/CustomerDetailPage';
