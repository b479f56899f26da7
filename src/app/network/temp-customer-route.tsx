export { TempCustomerRouteScreen as default } from '@/features/maps/adHoc/TempCustomerRouteScreen';
