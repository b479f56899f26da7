/** Components of maps that other features may use. */
export { BELOW_SEARCH_BAR, MapSearchBar } from './page/MapSearchBar';
export { MapView } from './page/MapView';
export { useWebKey } from './page/useWebKey';
export { MapPicker } from './picker/MapPicker';
export { dottedChip, FilterSheet } from './scope/FilterSheet';
export { LockNote } from './scope/LockNote';
export { FilterGroup, ScopeControls } from './scope/ScopeControls';
