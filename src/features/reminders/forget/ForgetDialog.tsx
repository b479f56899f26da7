import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { todayKey } from '@/core/lib/dateKeys';
import { CardDialog, colors, FieldLabel, space, Text, TextField, useAlert } from '@/ui';

import { MomentFields } from '../MomentFields';
import type { ForgetDraft, ForgetReminders } from './ForgetReminders';

interface ForgetDialogProps {
  visible: boolean;
  reminders: ForgetReminders;
  onClose: () => void;
}

/** Dialog for a new forget reminder. Keeps the input when it is closed and opened again. */
export function ForgetDialog({ visible, reminders, onClose }: ForgetDialogProps) {
  const { showWarning, showError } = useAlert();
  const [draft, setDraft] = useState<ForgetDraft>(() => ({
    title: '',
    note: '',
    date: todayKey(),
    time: '09:00',
  }));
  const [isCreating, setCreating] = useState(false);
  if (!visible) return null;

  // Input while creating is rejected: it wouldn't be saved, and would be cleared with the rest.
  const edit = (changes: Partial<ForgetDraft>) => {
    if (!isCreating) setDraft((before) => ({ ...before, ...changes }));
  };
  const onCreate = async () => {
    if (!draft.title.trim()) return void showWarning('提示', '请填写提醒内容');
    setCreating(true);
    const failure = await reminders.create(draft);
    setCreating(false);
    if (failure) return void showError('创建失败', failure);
    setDraft({ ...draft, title: '', note: '' });
    onClose();
  };

  return (
    <CardDialog
      title="新建遗忘提醒"
      onClose={onClose}
      buttons={[
        { label: '取消', onPress: onClose },
        { label: '创建', busy: isCreating, onPress: onCreate },
      ]}
    >
      <TextField
        label="提醒内容"
        required
        lines={2}
        placeholder="例如：别忘了给绿洲物业送合同"
        value={draft.title}
        onChangeText={(title) => edit({ title })}
      />
      <View style={styles.field}>
        <FieldLabel label="提醒时间" required />
        <MomentFields date={draft.date} time={draft.time} onChange={edit} />
      </View>
      <TextField
        label="备注（可选）"
        lines={2}
        placeholder="补充说明…"
        value={draft.note}
        onChangeText={(note) => edit({ note })}
      />
      <Text variant="small" color={colors.textMuted}>
        到点后会自动推送消息中心提醒你；提醒会保留在列表里可随时翻看。
      </Text>
    </CardDialog>
  );
}

const styles = StyleSheet.create({ field: { gap: space.xs } });
