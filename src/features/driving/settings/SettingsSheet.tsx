import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { BottomSheet, colors, hues, radius, space, Text, TextField, type TextFieldProps } from '@/ui';

import { SideBySide } from '../trip/tripFields';
import type { SettingsEditor } from './SettingsEditor';
import { conversionLines, type SettingName } from './settingsForm';

export function SettingsSheet({ editor }: { editor: SettingsEditor }) {
  const { isOpen, isSaving } = useWatched(editor);
  if (!isOpen) return null;
  return (
    <BottomSheet
      title="参数设置"
      maxHeight={0.88}
      backdrop="keyboard"
      onClose={editor.close}
      footer={[{ label: '保存设置', busy: isSaving, onPress: editor.handleSaveSettings }]}
    >
      <Fields editor={editor} />
    </BottomSheet>
  );
}

function Fields({ editor }: { editor: SettingsEditor }) {
  const { form } = useWatched(editor);
  const field = (name: SettingName, label: string, more?: TextFieldProps) => (
    <TextField
      {...more}
      label={label}
      keypad="decimal"
      value={form[name]}
      onChangeText={(text) => editor.type(name, text)}
    />
  );
  return (
    <>
      <Text strong>油车参数</Text>
      {field('fuel_consumption', '百公里油耗 (L/100km)')}
      <Text strong>插混车参数</Text>
      {field('hybrid_consumption', '百公里油耗 (L/100km，默认 4)', { placeholder: '默认 4（介于 3~5）' })}
      <Text strong>电车参数</Text>
      {field('ev_consumption', '百公里电耗 (kWh/100km)')}
      <Text strong>油价 / 电价</Text>
      <SideBySide>
        {field('fuel_price', '油价 (元/L)', { wrapperStyle: styles.half })}
        {field('ev_price', '电价 (元/kWh)', { wrapperStyle: styles.half })}
      </SideBySide>
      {field('split_count', '分摊人数', {
        placeholder: '请输入分摊人数（如2或3）',
        hint: '油车按「百公里油耗 × 油价」、电车按「百公里电耗 × 电价」计算总额，再按此人数平均分摊。',
      })}
      <View style={styles.conversion}>
        <Text variant="badge" color={hues.primary.strong}>
          参数模板（实时换算）
        </Text>
        {conversionLines(form).map((line, at) => (
          <Text key={at} variant="small" color={colors.textSecondary}>
            {line}
          </Text>
        ))}
      </View>
      <Text strong>出差参数</Text>
      {field('highway_rate', '高速里程报销单价 (元/km，公司承担)', {
        placeholder: '默认 0.6',
        hint: '高速里程按此单价报销（公司承担、不计入个人自费）；国道部分油费按分摊人数平分。',
      })}
      <Text variant="small" color={colors.textMuted}>
        驾驶员名单由本页「驾驶员管理」维护，可自行添加、改名、删除。默认名单来自本机已登录过的组员。
      </Text>
    </>
  );
}

const styles = StyleSheet.create({
  half: { flex: 1 },
  conversion: {
    gap: space.xs,
    padding: space.m,
    backgroundColor: hues.primary.tint,
    borderRadius: radius.field,
  },
});
