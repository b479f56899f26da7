export { NetworkRealName as default } from '@/accounts/RealNameScreen';
