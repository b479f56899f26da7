import { ActionSheet, type ActionItem } from '@/ui';

import type { useCardActions } from './useCardActions';

type Action = 'copy' | 'call' | 'many' | 'open' | 'delete';

const ACTIONS: readonly ActionItem<Action>[] = [
  { key: 'copy', label: '复制完整信息', icon: 'copy' },
  { key: 'call', label: '拨打电话', icon: 'phone' },
  { key: 'many', label: '多选编辑', icon: 'list-check' },
  { key: 'open', label: '查看详情', icon: 'circle-info' },
  { key: 'delete', label: '删除客户', icon: 'trash-can', danger: true },
];

interface CustomerSheetProps {
  card: ReturnType<typeof useCardActions>;
  onSelectMany: () => void;
}

/** Menu for a long-pressed card. */
export function CustomerSheet({ card, onSelectMany }: CustomerSheetProps) {
  const { sheetCustomer } = card;
  if (!sheetCustomer) return null;
  const act = (action: Action) => {
    switch (action) {
      case 'copy':
        return card.handleCopyCustomer();
      case 'call':
        return card.call(sheetCustomer.phone, sheetCustomer.shop_sign_name);
      case 'many':
        return onSelectMany();
      case 'open':
        return card.openDetail(sheetCustomer);
      case 'delete':
        return card.handleDeleteCustomer();
    }
  };
  return (
    <ActionSheet
      visible
      title={sheetCustomer.shop_sign_name}
      subtitle={sheetCustomer.address || '暂无地址'}
      items={ACTIONS}
      onSelect={act}
      onClose={card.closeSheet}
    />
  );
}
