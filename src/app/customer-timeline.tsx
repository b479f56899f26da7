export { CustomerTimelineScreen as default } from '@/features/customers/timeline/CustomerTimelineScreen';
