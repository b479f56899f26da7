export { TodayRouteScreen as default } from '@/features/maps/today/TodayRouteScreen';
