import { type ReactNode, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnFocus } from '@/core/navigation/focus';
import {
  Button,
  Chip,
  colors,
  hues,
  radius,
  Screen,
  ScreenHeader,
  Section,
  space,
  SwitchRow,
  Text,
  TextField,
} from '@/ui';

import { ShareForm, type SizeField, sizeIn } from './ShareForm';
import { COMPACT_NOTE, COMPACT_SWITCH_ROWS, SHARE_SWITCH_ROWS, type SwitchRowText } from './switchRows';
import { TemplatePreview } from './TemplatePreview';

const DATE_FORMATS = [
  { value: 'today', label: '今天/本周' },
  { value: 'short', label: '2026-03-18' },
  { value: 'full', label: '2026年3月18日 星期三' },
];

export function ShareSettingsPage() {
  const back = useBackOrCustomerList();
  const [form] = useState(() => new ShareForm());
  const state = useWatched(form);
  const { settings, isChanged } = state;
  const { updateSetting } = form;

  useEffect(() => void form.loadSettings(), [form]);
  // Stores the template however the screen is left, also with the phone's back button.
  useOnFocus(() => {
    void form.loadTemplate();
    return () => void form.leave();
  });

  const switches = (rows: readonly SwitchRowText[]) =>
    rows.map(([field, title, hint]) => (
      <SwitchRow
        key={field}
        title={title}
        hint={hint}
        value={settings[field]}
        onChange={(isOn) => updateSetting(field, isOn)}
      />
    ));

  const textField = (field: 'businessManagers' | 'title' | 'footerText', placeholder: string) => (
    <TextField
      placeholder={placeholder}
      value={settings[field]}
      onChangeText={(text) => updateSetting(field, text)}
    />
  );

  return (
    <Screen>
      <ScreenHeader
        title="分享设置"
        onBack={back}
        actions={[{ label: '保存', disabled: !isChanged, onPress: form.saveSettings }]}
      />
      <ScrollView contentContainerStyle={styles.page}>
        <TemplatePreview form={form} state={state} />

        <Section>
          <SwitchRow
            title="简约分享模式"
            hint="开启后使用简洁的工作汇总格式，点击分享统计按钮时按此模式分享"
            value={settings.compactMode}
            onChange={(isOn) => updateSetting('compactMode', isOn)}
          >
            <Setting title="业务经理" hint="填写1-2位业务经理姓名">
              {textField('businessManagers', '如：张三、李四')}
            </Setting>
            {switches(COMPACT_SWITCH_ROWS)}
            <View style={styles.note}>
              <Text variant="small" color={hues.primary.strong}>
                {COMPACT_NOTE}
              </Text>
            </View>
          </SwitchRow>
        </Section>

        <Section title="标题和日期">
          <Setting title="标题" hint="分享内容的标题">
            {textField('title', '工作统计')}
          </Setting>
          <Setting title="日期格式" hint="选择日期的显示格式">
            <View style={styles.choices}>
              {DATE_FORMATS.map(({ value, label }) => (
                <Chip
                  key={value}
                  label={label}
                  selected={value === settings.dateFormat}
                  dot={value === settings.dateFormat ? colors.onStrong : undefined}
                  onPress={() => updateSetting('dateFormat', value)}
                />
              ))}
            </View>
          </Setting>
        </Section>

        <Section title="样式设置">
          <SizeRow title="最大宽度" field="maxWidth" value={settings.maxWidth} onChange={updateSetting} />
          <SizeRow title="字体大小" field="fontSize" value={settings.fontSize} onChange={updateSetting} />
        </Section>

        {Object.entries(SHARE_SWITCH_ROWS).map(([group, rows]) => (
          <Section key={group} title={group}>
            {switches(rows)}
          </Section>
        ))}

        {settings.showFooter && (
          <Section title="页脚文字">
            <View style={styles.setting}>{textField('footerText', '输入页脚文字')}</View>
          </Section>
        )}

        <Button label="恢复默认设置" icon="rotate-left" kind="outline" tone="danger" onPress={form.reset} />
      </ScrollView>
    </Screen>
  );
}

interface SettingProps {
  title: string;
  hint: string;
  /** Puts the control to the right of the texts instead of below them. */
  beside?: boolean;
  children: ReactNode;
}

function Setting({ title, hint, beside, children }: SettingProps) {
  return (
    <View style={[styles.setting, beside && styles.beside]}>
      <View>
        <Text>{title}</Text>
        <Text variant="small" color={colors.textMuted}>
          {hint}
        </Text>
      </View>
      {children}
    </View>
  );
}

interface SizeRowProps {
  title: string;
  field: SizeField;
  value: number;
  onChange: (field: SizeField, value: number) => void;
}

/**
 * Shows the text as typed until the field loses focus. If it were limited at every key, 350 couldn't be typed.
 */
function SizeRow({ title, field, value, onChange }: SizeRowProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <Setting title={title} hint={`${value}px`} beside>
      <TextField
        aria-label={title}
        keypad="integer"
        value={typed ?? String(value)}
        onChangeText={(text) => {
          setTyped(text);
          onChange(field, sizeIn(text, field));
        }}
        onBlur={() => setTyped(null)}
        wrapperStyle={styles.size}
      />
    </Setting>
  );
}

const styles = StyleSheet.create({
  page: { padding: space.l, gap: space.m },
  setting: { gap: space.s, paddingVertical: space.s },
  beside: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  choices: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  size: { width: 96 },
  note: {
    marginVertical: space.s,
    padding: space.m,
    backgroundColor: hues.primary.tint,
    borderRadius: radius.field,
  },
});
