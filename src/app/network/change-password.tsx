export { NetworkChangePasswordPage as default } from '@/features/accounts/passwords/ChangePasswordScreen';
