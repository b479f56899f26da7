export { FollowupRecordsPage as default } from '@/features/leads/records/FollowupRecordsPage';
