export { NetworkLogin as default } from '@/features/accounts/network/NetworkLoginScreen';
