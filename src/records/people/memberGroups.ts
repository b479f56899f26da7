import { jsonRecord } from '@/core/storage/jsonEntry';

/** Group ids by user id, as last received from the backend; used until it answers again. */
export const keptMemberGroups = jsonRecord<Readonly<Record<string, string>>>('map_member_group_cache');
