/** Telephone leads: what other features may use. The periods of days are in `core/lib/dayWindows`. */
export {
  type FollowupView,
  followupViews,
  readVisibleFollowups,
  type VisibleFollowups,
} from './history/visibleFollowups';
export { leadCustomerStatus, leadEntryStatus, leadName } from './rules/leadFields';
export { getTagColor, parseTags } from './tags/tagText';
