import { Loaded } from '../backend/lists';
import type { Id } from '../backend/records';
import { askByStatus, granted } from '../backend/request';

const HISTORY = '/user/group-history';

/** One period of the user's membership. */
export interface GroupHistoryItem {
  id: Id;
  changeType?: string | null;
  current?: boolean;
  validFrom?: string;
  validUntil?: string | null;
  teamName?: string | null;
  groupName?: string | null;
  note?: string | null;
  memberCount?: number | null;
}

export class GroupHistory extends Loaded<{ items: GroupHistoryItem[]; ruleText: string }> {
  constructor() {
    super({ items: [], ruleText: '' });
  }

  readonly load = (): Promise<void> =>
    this.loading(async (show, read) => {
      const asking = () => askByStatus<{ list?: unknown; ruleText?: unknown }>(HISTORY);
      const data = granted(await read(HISTORY, asking));
      show({ items: Array.isArray(data?.list) ? data.list : [], ruleText: String(data?.ruleText ?? '') });
    });
}
