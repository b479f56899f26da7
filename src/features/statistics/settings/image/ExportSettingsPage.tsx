import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import {
  Button,
  ChipRow,
  colors,
  Screen,
  ScreenHeader,
  Section,
  showAlert,
  showConfirm,
  space,
  SwitchRow,
  Text,
} from '@/ui';

import {
  DEFAULT_EXPORT_SETTINGS,
  type ExportSettings,
  type ExportSwitch,
  readExportSettings,
  writeExportSettings,
} from '../exportSettings';
import { CHOICE_ROWS, SWITCH_SECTIONS } from './exportRows';
import { PreviewCard } from './PreviewCard';
import { TemplateCards } from './TemplateCards';

export function ExportSettingsPage() {
  const back = useBackOrCustomerList();
  const [stored, setStored] = useState(DEFAULT_EXPORT_SETTINGS);
  const [edited, setEdited] = useState<ExportSettings | null>(null);
  const settings = edited ?? stored;

  useEffect(() => {
    readExportSettings().then(setStored, (error: unknown) =>
      console.error('Failed to load export settings:', error),
    );
  }, []);

  const update = (field: keyof ExportSettings, value: string | boolean) =>
    setEdited({ ...settings, [field]: value });
  const bound = (field: ExportSwitch) => ({
    value: settings[field],
    onChange: (isOn: boolean) => update(field, isOn),
  });

  const saveSettings = () =>
    writeExportSettings(settings).then(
      () => {
        setStored(settings);
        setEdited((present) => (present === settings ? null : present));
        showAlert('成功', '导出设置已保存');
      },
      (error: unknown) => {
        console.error('Failed to save export settings:', error);
        showAlert('错误', '保存设置失败');
      },
    );

  const resetSettings = () =>
    showConfirm('确认重置', '确定要恢复默认设置吗？', () => setEdited(DEFAULT_EXPORT_SETTINGS));

  return (
    <Screen>
      <ScreenHeader
        title="导出设置"
        onBack={back}
        actions={[{ label: '保存', disabled: !edited, onPress: saveSettings }]}
      />
      <ScrollView contentContainerStyle={styles.page}>
        <Section title="格式设置" icon="file-image">
          {CHOICE_ROWS.map(({ field, title, options }) => (
            <View key={field} style={styles.choice}>
              <Text>{title}</Text>
              <ChipRow<string>
                options={options}
                value={settings[field]}
                onChange={(value) => update(field, value)}
              />
            </View>
          ))}
        </Section>

        <Section title="图片模板" icon="palette">
          <TemplateCards value={settings.template} onChange={(key) => update('template', key)} />
        </Section>

        {SWITCH_SECTIONS.map(({ title, icon, parent: [parent, parentLabel], groups }) => (
          <Section key={title} title={title} icon={icon}>
            <SwitchRow title={parentLabel} {...bound(parent)}>
              {groups.map(({ name = '', rows }) => (
                <View key={name} style={styles.children}>
                  {!!name && (
                    <Text variant="small" color={colors.textMuted} style={styles.caption}>
                      {name}
                    </Text>
                  )}
                  {rows.map(([field, label]) => (
                    <SwitchRow key={field} title={label} {...bound(field)} />
                  ))}
                </View>
              ))}
            </SwitchRow>
          </Section>
        ))}

        <Section title="实时预览" icon="eye">
          <PreviewCard settings={settings} />
          <Text variant="small" color={colors.textMuted} align="center" style={styles.caption}>
            预览效果将根据设置实时更新
          </Text>
        </Section>

        <Button
          label="恢复默认设置"
          icon="rotate-left"
          kind="outline"
          tone="danger"
          onPress={resetSettings}
        />
      </ScrollView>
    </Screen>
  );
}

const styles = StyleSheet.create({
  page: { padding: space.l, gap: space.m },
  choice: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between' },
  children: { paddingLeft: space.l },
  caption: { marginTop: space.s },
});
