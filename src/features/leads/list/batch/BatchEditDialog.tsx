import { useState } from 'react';
import { View } from 'react-native';

import { CardDialog, ChipRow, FieldLabel, TextField } from '@/ui';

import { StatusChips } from '../../form/leadControls';
import { BATCH_FIELDS, type BatchField } from './LeadBatch';

const STATUS_KINDS: Partial<Record<BatchField, 'customer' | 'entry'>> = {
  customer_status: 'customer',
  entry_status: 'entry',
};

interface BatchEditDialogProps {
  /** Returns whether the dialog can close. */
  onApply: (field: BatchField | null, value: string) => Promise<boolean>;
  onClose: () => void;
}

export function BatchEditDialog({ onApply, onClose }: BatchEditDialogProps) {
  const [field, setField] = useState<BatchField | null>(null);
  const [value, setValue] = useState('');
  const [isBusy, setBusy] = useState(false);
  const kind = field && STATUS_KINDS[field];
  const apply = async () => {
    setBusy(true);
    if (await onApply(field, value)) onClose();
    setBusy(false);
  };
  return (
    <CardDialog
      title="批量编辑"
      locked={isBusy}
      onClose={onClose}
      buttons={[
        { label: '取消', disabled: isBusy, onPress: onClose },
        { label: '确认编辑', onPress: apply },
      ]}
    >
      <View>
        <FieldLabel label="选择要修改的字段" />
        <ChipRow options={BATCH_FIELDS} value={field} onChange={setField} disabled={isBusy} />
      </View>
      {kind && <StatusChips kind={kind} label="输入新值" value={value} onChange={setValue} />}
      {field && !kind && (
        <TextField label="输入新值" placeholder="输入值" value={value} onChangeText={setValue} />
      )}
    </CardDialog>
  );
}
