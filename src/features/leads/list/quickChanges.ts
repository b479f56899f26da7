import type { Lead } from '@/records/base/leadTypes';

import { serializeTags } from '../tags/tagText';
import type { LeadList } from './LeadList';

/** Returns the changes that a card's dialogs can make, each with its history entry. */
export const quickChanges = (list: LeadList, lead: Lead) => ({
  tags(tags: readonly string[]) {
    const tag = tags.join('、');
    const content = `设置标签: ${tag || '（清空）'}`;
    return list.optimisticPatch(lead, { follow_up_tag: serializeTags(tags) }, { type: '标签', content, tag });
  },
  // The list shows the remark of a lead without a last note, so both are kept the same.
  note: (note: string) =>
    list.optimisticPatch(lead, { last_note: note, remark: note }, { type: '备注', content: note }),
  customerStatus: (status: string) =>
    list.optimisticPatch(lead, { customer_status: status }, { type: '状态', content: `客户状态: ${status}` }),
  entryStatus: (status: string) =>
    list.optimisticPatch(lead, { entry_status: status }, { type: '状态', content: `入市状态: ${status}` }),
});
