export { CustomerMapScreen as default } from '@/features/maps/customerMap/CustomerMapScreen';
