import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { type ActionItem, ActionSheet } from '@/ui';

import type { VisitActions } from './VisitActions';

const ITEMS = [
  { key: 'copy', label: '复制信息', icon: 'copy' },
  { key: 'edit', label: '编辑记录', icon: 'pen' },
  { key: 'delete', label: '删除记录', icon: 'trash-can', danger: true },
] as const satisfies ActionItem[];

export function VisitSheet({ actions }: { actions: VisitActions }) {
  const router = useSafeRouter();
  const { chosen } = useWatched(actions);
  if (!chosen) return null;
  const handleEditVisit = () =>
    router.push('/customer-followup', { id: chosen.customer_id, visitId: chosen.id, mode: 'edit' });
  const handlers = {
    copy: actions.handleCopyVisitInfo,
    edit: handleEditVisit,
    delete: actions.handleDeleteVisit,
  };
  return (
    <ActionSheet
      visible
      title={chosen.shop_sign_name}
      items={ITEMS}
      onSelect={(key) => handlers[key]()}
      onClose={actions.close}
    />
  );
}
