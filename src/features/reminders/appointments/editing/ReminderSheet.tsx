import type { Reminder } from '@/records/reminders';
import { type ActionItem, ActionSheet } from '@/ui';

import { isDerivedId } from '../list/agenda';
import type { ReminderScreenState } from '../createReminderScreen';

const ITEMS: ActionItem<'complete' | 'edit' | 'sync' | 'delete'>[] = [
  { key: 'complete', label: '标记完成', icon: 'check' },
  { key: 'edit', label: '编辑提醒', icon: 'pen' },
  { key: 'sync', label: '同步到日历', icon: 'calendar-check' },
  { key: 'delete', label: '删除提醒', icon: 'trash-can', danger: true },
];

interface ReminderSheetProps {
  reminder: Reminder;
  screen: ReminderScreenState;
  onClose: () => void;
}

/** Actions for a long-pressed reminder. A derived one can't be edited here, only on its customer. */
export function ReminderSheet({ reminder, screen: { actions, editor }, onClose }: ReminderSheetProps) {
  const handlers = {
    complete: () => actions.handleMarkComplete(reminder.id),
    edit: () => editor.handleOpenEdit(reminder),
    sync: () => actions.handleSyncToCalendar(reminder),
    delete: () => actions.confirmDelete(reminder),
  };
  return (
    <ActionSheet
      visible
      title="操作"
      subtitle={reminder.customer_name ?? undefined}
      items={ITEMS.filter(({ key }) => key !== 'edit' || !isDerivedId(reminder.id))}
      onSelect={(key) => handlers[key]()}
      onClose={onClose}
    />
  );
}
