import { apiFetch } from '@/core/backend/apiClient';
import { readEnvelope } from '@/core/backend/envelope';
import { Watched } from '@/core/lib/Watched';
import { showToast } from '@/ui/feedback/toast';

import type { Id } from '../backend/records';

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

export class GroupHistory extends Watched<{
  items: GroupHistoryItem[];
  ruleText: string;
  isLoading: boolean;
}> {
  constructor() {
    super({ items: [], ruleText: '', isLoading: true });
  }

  async load({ isQuiet = false } = {}): Promise<void> {
    const answer = await apiFetch('/user/group-history').catch(() => null);
    if (answer?.ok) {
      const { data } = await readEnvelope<{ list?: unknown; ruleText?: unknown } | null>(answer);
      this.change({
        items: Array.isArray(data?.list) ? data.list : [],
        ruleText: String(data?.ruleText ?? ''),
      });
    } else if (!isQuiet)
      showToast({ kind: 'error', title: '加载失败', text: answer ? '请稍后重试' : '网络异常' });
    this.change({ isLoading: false });
  }
}
