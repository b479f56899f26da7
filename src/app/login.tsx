export { LoginPage as default } from '@/features/accounts/entry/LoginPage';
