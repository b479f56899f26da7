export { JoinRequestScreen as default } from '@/features/team/join/JoinRequestScreen';
