/** Geocoding, map pages and routes: what other features may use. */
export { cleanAddress, geocode, reverseGeocode } from './geocoding';
export { openAmapNavigation, openAmapSearch } from './mapLinks';
