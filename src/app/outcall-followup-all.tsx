export { OutcallFollowupAllPage as default } from '@/features/leads/followups/OutcallFollowupAllPage';
