export { NetworkRealName as default } from '@/features/accounts/network/RealNameScreen';
