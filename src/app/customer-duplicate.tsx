export { CustomerDuplicatePage as default } from '@/features/customers/duplicates/CustomerDuplicatePage';
