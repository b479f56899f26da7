export { OutcallFollowupAddPage as default } from '@/features/leads/followups/OutcallFollowupAddPage';
