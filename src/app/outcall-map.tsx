export { OutcallMapScreen as default } from '@/features/leads/map/OutcallMapScreen';
