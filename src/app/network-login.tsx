export { NetworkLogin as default } from '@/accounts/NetworkLoginScreen';
