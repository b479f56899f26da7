export { UserQueryScreen as default } from '@/features/statistics/people/UserQueryScreen';
