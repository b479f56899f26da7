export { UserDetailScreen as default } from '@/features/statistics/people/UserDetailScreen';
