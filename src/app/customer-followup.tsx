export { CustomerFollowupPage as default } from '@/features/customers/visits/CustomerFollowupPage';
