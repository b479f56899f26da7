import { StyleSheet } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { dismissKeyboard } from '@/platform/keyboard';
import { startCustomerPick } from '@/records/customers';
import { useKeptInput } from '@/records/forms/keptInput';
import { CardDialog, PickerField, showToast, space, SwitchRow, TextField } from '@/ui';

import { MomentFields } from '../../MomentFields';
import type { ReminderDraft, ReminderEditor } from './ReminderEditor';

const LONGEST_CONTENT = 200;

/** Form for a new or edited reminder. The customer and the calendar switch are only shown for a new one. */
export function ReminderDialog({ editor }: { editor: ReminderEditor }) {
  const { draft } = useWatched(editor);
  return draft && <OpenDialog editor={editor} draft={draft} />;
}

function OpenDialog({ editor, draft }: { editor: ReminderEditor; draft: ReminderDraft }) {
  const router = useSafeRouter();
  const { edited, customer, wantsCalendar, isSaving } = useWatched(editor);
  useKeptInput(['reminder', edited?.id ?? ''], editor.input, true, isSaving);

  const handleSelectCustomer = () =>
    startCustomerPick('reminder').then(
      () => router.push('/customer'),
      () => showToast({ kind: 'error', title: '操作失败' }),
    );
  const noteLabel = edited ? '备注' : '备注（可选）';
  return (
    <CardDialog
      title={edited ? '编辑提醒' : '新建预约提醒'}
      onClose={editor.close}
      onOutside={dismissKeyboard}
      buttons={[
        { label: '取消', disabled: isSaving, onPress: editor.close },
        { label: '保存', onPress: editor.save },
      ]}
    >
      <MomentFields
        dateLabel="预约日期"
        timeLabel="预约时间"
        date={draft.date}
        time={draft.time}
        onChange={editor.edit}
      />
      {!edited && (
        <PickerField
          label="选择客户"
          icon="chevron-right"
          placeholder="点击选择客户"
          text={customer?.name}
          onPress={handleSelectCustomer}
        />
      )}
      <TextField
        label="提醒内容"
        lines={2}
        maxLength={LONGEST_CONTENT}
        placeholder="请输入提醒内容..."
        value={draft.content}
        onChangeText={(content) => editor.edit({ content })}
      />
      <TextField
        label={noteLabel}
        multiline
        style={styles.note}
        placeholder={`${noteLabel}...`}
        value={draft.note}
        onChangeText={(note) => editor.edit({ note })}
      />
      {!edited && (
        <SwitchRow
          title="同步到系统日历"
          hint="开启后预约将同步到系统日历提醒"
          value={wantsCalendar}
          onChange={editor.setCalendarSwitch}
        />
      )}
    </CardDialog>
  );
}

/**
 * The note field is less tall than the content field, so that the switch below it is visible on a small phone.
 */
const styles = StyleSheet.create({ note: { paddingVertical: space.xs } });
