import { useState } from 'react';

import { DateField } from '@/core/fields/DateField';
import { periodWindow } from '@/core/lib/dayWindows';
import { CardDialog, colors, PickList, Text, TextField } from '@/ui';

/** Two dialogs of the tab that no control opens yet. */

export function StatusRangeDialog({ onClose }: { onClose: () => void }) {
  const [[start, end], setDays] = useState(() => periodWindow('month'));
  const buttons = ['取消', '确认'].map((label) => ({ label, onPress: onClose }));
  return (
    <CardDialog title="选择日期范围" onClose={onClose} buttons={buttons}>
      <DateField
        short
        label="开始日期"
        placeholder="YYYY-MM-DD"
        value={start}
        onChange={(day) => setDays([day, end])}
      />
      <DateField
        short
        label="结束日期"
        placeholder="YYYY-MM-DD"
        value={end}
        onChange={(day) => setDays([start, day])}
      />
    </CardDialog>
  );
}

const CONTENTS = Object.entries({
  includeVisitCounts: '客户拜访次数',
  includeCustomerName: '客户名称',
  includeVisitType: '拜访类型',
  includePhone: '电话号码',
  includeCustomerStatus: '客户状态',
  includeAddress: '地址信息',
  includeContact: '联系人信息',
  includeNotes: '备注信息',
  includeCustomerVisitSummary: '单独客户拜访类型汇总',
}).map(([value, label]) => ({ value, label }));

interface ShareContentDialogProps {
  settings: Readonly<Record<string, unknown>>;
  onToggle: (key: string) => void;
  onClose: () => void;
}

export function ShareContentDialog({ settings, onToggle, onClose }: ShareContentDialogProps) {
  const [title, setTitle] = useState('Kelvane 统计');
  const keys = CONTENTS.map(({ value }) => value);
  const checked = keys.filter((key) => settings[key]);
  return (
    <CardDialog title="设置分享内容" onClose={onClose} buttons={[{ label: '确定', onPress: onClose }]}>
      <TextField label="分享标题" placeholder="请输入分享标题" value={title} onChangeText={setTitle} />
      <Text variant="small" color={colors.textMuted}>
        选择分享时包含的信息
      </Text>
      <PickList
        inline
        multi
        items={CONTENTS}
        selected={checked}
        onChange={(next) =>
          keys.filter((key) => next.includes(key) !== checked.includes(key)).forEach(onToggle)
        }
      />
    </CardDialog>
  );
}
