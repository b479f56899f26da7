export { UserPermissionsScreen as default } from '@/features/team/account/UserPermissionsScreen';
