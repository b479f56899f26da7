import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, TextInput, View } from 'react-native';

import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useBackButton } from '@/core/navigation/focus';
import { askToLeave } from '@/features/customers';
import { KeyboardLift } from '@/platform/keyboard';
import {
  Button,
  ChipRow,
  colors,
  hues,
  inputTextStyle,
  MAX_FONT_SCALE,
  radius,
  Screen,
  ScreenHeader,
  Segmented,
  showAlert,
  space,
  Text,
  useAlert,
} from '@/ui';

import { DEFAULT_SHARE_SETTINGS, readShareSettings } from '../shareSettings';
import { customShareText, storeShareTemplate } from '../shareTemplate';
import { EDITOR_VARIABLE_GROUPS } from '../shareVariables';
import { markedRuns, withVariable } from './editorText';
import { startingTemplate } from './sampleText';
import { useLateFocus } from './useLateFocus';
import { VariableRow } from './VariableRow';

const TABS = [
  { value: 'edit', label: '编辑' },
  { value: 'preview', label: '预览' },
] as const;

const GROUPS = EDITOR_VARIABLE_GROUPS.map(({ name }) => ({ value: name, label: name }));

const PLACEHOLDER =
  '在此编辑分享内容... 点击下方变量分类可快速插入模板 提示：包含 @序号、@客户名字 等变量的行会在分享时自动展开为所有客户';

export function ShareTextEditPage() {
  const back = useBackOrCustomerList();
  const [stored, setStored] = useState('');
  const [edited, setEdited] = useState<string | null>(null);
  const [tab, setTab] = useState<'edit' | 'preview'>('edit');
  const [openGroup, setOpenGroup] = useState<string | null>(null);
  const [field, focusSoon] = useLateFocus();
  const text = edited ?? stored;
  const variables = EDITOR_VARIABLE_GROUPS.find(({ name }) => name === openGroup)?.variables;

  useEffect(() => {
    customShareText
      .readStrict()
      .then(setStored, (error: unknown) => console.error('Failed to load custom share text:', error));
  }, []);

  const saveText = () =>
    storeShareTemplate(text.trim() ? text : '').then(
      () => {
        setStored(text);
        setEdited(null);
        showAlert('成功', '自定义分享内容已保存');
        back();
      },
      () => showAlert('错误', '保存失败'),
    );

  const alert = useAlert();
  const leave = async () => {
    if (edited === null || (await askToLeave(alert))) back();
  };
  useBackButton(leave);

  const restoreTemplate = async () =>
    setEdited(startingTemplate(await readShareSettings().catch(() => DEFAULT_SHARE_SETTINGS)));

  const insertVariable = (variable: string) => {
    setEdited(withVariable(text, variable));
    focusSoon();
  };

  return (
    <KeyboardLift>
      <Screen still backgroundColor={colors.surface}>
        <ScreenHeader
          title="编辑分享内容"
          onBack={() => void leave()}
          actions={[{ label: '保存', disabled: edited === null, onPress: saveText }]}
        />
        <Segmented look="underline" options={TABS} value={tab} onChange={setTab} />
        {tab === 'edit' ? (
          <TextInput
            ref={field}
            aria-label="分享内容"
            multiline
            autoFocus
            placeholder={PLACEHOLDER}
            placeholderTextColor={colors.textMuted}
            maxFontSizeMultiplier={MAX_FONT_SCALE}
            value={text}
            onChangeText={setEdited}
            style={[styles.free, styles.padded, styles.input]}
          />
        ) : (
          <ColoredText text={text} />
        )}

        <View style={styles.variables}>
          <View style={styles.heading}>
            <Text variant="emphasis" style={styles.title}>
              插入变量模板
            </Text>
            <Button label="恢复模板" kind="text" tone="danger" small onPress={restoreTemplate} />
            <Button label="清除全部" kind="text" tone="danger" small onPress={() => setEdited('')} />
          </View>
          <View>
            <ChipRow
              wrap={false}
              options={GROUPS}
              value={openGroup}
              onChange={(name) => setOpenGroup(name === openGroup ? null : name)}
            />
          </View>
          {variables && (
            <ScrollView key={openGroup} style={styles.list} keyboardShouldPersistTaps="handled">
              {variables.map(({ variable }) => (
                <VariableRow
                  key={variable}
                  variable={variable}
                  detail={variable}
                  isLiteral
                  onInsert={insertVariable}
                />
              ))}
            </ScrollView>
          )}
        </View>
      </Screen>
    </KeyboardLift>
  );
}

function ColoredText({ text }: { text: string }) {
  return (
    <ScrollView style={styles.free} contentContainerStyle={styles.padded}>
      {text ? (
        <Text variant="field">
          {markedRuns(text).map((run, index) =>
            run.isVariable ? (
              <Text key={index} variant="field" strong color={hues.primary.strong} style={styles.marked}>
                {run.text}
              </Text>
            ) : (
              run.text
            ),
          )}
        </Text>
      ) : (
        <Text color={colors.textMuted} align="center">
          暂无内容，请先在编辑页输入文本
        </Text>
      )}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  /** On a small phone with an open keyboard, the list of variables shrinks instead of the text. */
  free: { flex: 1, minHeight: 80 },
  padded: { padding: space.l },
  input: { ...inputTextStyle, textAlignVertical: 'top' },
  marked: { backgroundColor: hues.primary.tint, borderRadius: radius.badge },
  variables: {
    flexShrink: 1,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  title: { flex: 1 },
  list: { maxHeight: 200 },
});
