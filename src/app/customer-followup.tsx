export { CustomerFollowupPage as default } from '@/customers/visits/CustomerFollowupPage';
