/** Geocoding, map pages and routes: what other features may use. */
export { addressInRegion, addressToGeocode, cleanAddress } from './addresses';
export { calculateDistanceKm, formatDistanceKm } from './distances';
export {
  geocode,
  type GeocodeOutcome,
  geocodeOutcome,
  geocodePlace,
  type MapPosition,
  reverseGeocode,
  reverseGeocodeDetailed,
} from './geocoding';
export { openAmapMarker, openAmapNavigation, openAmapSearch } from './mapLinks';
export type { PageMessage, SendToPage } from './page/bridge';
export { handleNavigateMessage } from './page/navigating';
export type { PickedLocation } from './picker/pickedLocation';
export { placeFoundAt, spotOf, spotToSave } from './place';
export { placeCustomer, updatePositionFromAddress } from './placing';
export { loadMapGroups, loadMemberGroups, loadTeams, type MemberGroups } from './scope/directory';
export { allowedMapScopesFor, type MapScopeChoice } from './scope/levels';
export { EVERYTHING, type ScopeSelection, storedScopeSelection } from './scope/selection';
export { type MapViewer, NO_VIEWER, readMapViewer } from './scope/viewer';
export { locateUser, userPositionIn } from './userPosition';
