export { OutcallFollowupListScreen as default } from '@/features/leads/followups/OutcallFollowupListScreen';
