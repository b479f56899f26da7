export { LeaveProgressScreen as default } from '@/features/settings/about/LeaveProgressScreen';
