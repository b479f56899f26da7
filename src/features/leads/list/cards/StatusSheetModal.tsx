import type { Lead } from '@/records/base/leadTypes';
import { CardDialog, colors, Text } from '@/ui';

import { StatusChips } from '../../form/leadControls';
import { leadCustomerStatus, leadEntryStatus, leadName } from '../../rules/nameAndStatus';

interface StatusSheetModalProps {
  customer: Lead;
  onClose: () => void;
  onPickCustomerStatus: (status: string) => void;
  onPickEntryStatus: (status: string) => void;
}

/** Both statuses of a lead; every pick is saved at once. */
export function StatusSheetModal({
  customer,
  onClose,
  onPickCustomerStatus,
  onPickEntryStatus,
}: StatusSheetModalProps) {
  return (
    <CardDialog
      title="修改状态"
      onClose={onClose}
      buttons={[{ label: '关闭', kind: 'outline', onPress: onClose }]}
    >
      <Text color={colors.textMuted} numberOfLines={1}>
        {leadName(customer)}
      </Text>
      <StatusChips
        kind="customer"
        label="客户状态（跟进阶段）"
        value={leadCustomerStatus(customer)}
        onChange={onPickCustomerStatus}
      />
      <StatusChips
        kind="entry"
        label="入市状态"
        value={leadEntryStatus(customer)}
        onChange={onPickEntryStatus}
      />
    </CardDialog>
  );
}
