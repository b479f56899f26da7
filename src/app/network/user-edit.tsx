export { NetworkUserEditScreen as default } from '@/features/team/users/NetworkUserEditScreen';
