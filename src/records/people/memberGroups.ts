import { jsonEntry } from '@/core/storage/jsonEntry';

/** Ids of groups by the ids of their members, as the backend told them last: for the time until it answers again. */
export const keptMemberGroups = jsonEntry<Readonly<Record<string, string>>>('map_member_group_cache', {
  empty: () => ({}),
  accepts: (value) => value !== null && typeof value === 'object' && !Array.isArray(value),
});
