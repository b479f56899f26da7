/** Telephone leads: what other features may use. The periods of days are in `core/lib/dayWindows`. */
export { readVisibleFollowups } from './history/visibleFollowups';
