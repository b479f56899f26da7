export { CustomerMergePage as default } from '@/features/customers/duplicates/CustomerMergePage';
