export { ExpiringCustomers as default } from '@/features/customers/expiring/ExpiringCustomers';
