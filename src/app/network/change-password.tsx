export { NetworkChangePasswordPage as default } from '@/accounts/ChangePasswordScreen';
