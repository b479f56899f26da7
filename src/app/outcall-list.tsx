export { OutcallListPage as default } from '@/features/leads/list/OutcallListPage';
