import { jsonRecord } from '@/core/storage/jsonEntry';

/** Ids of groups by the ids of their members, as the backend told them last: for the time until it answers again. */
export const keptMemberGroups = jsonRecord<Readonly<Record<string, string>>>('map_member_group_cache');
