/** Telephone leads: what other features may use. */
export { readVisibleFollowups } from './history/visibleFollowups';
