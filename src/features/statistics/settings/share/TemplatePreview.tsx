import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import {
  BottomSheet,
  Button,
  colors,
  hues,
  Icon,
  iconSize,
  radius,
  Section,
  space,
  Text,
  TextField,
} from '@/ui';

import { SHARE_VARIABLE_GROUPS } from '../shareVariables';
import { generatePreviewText, SAMPLE_CUSTOMER } from './sampleText';
import { type ShareForm, type ShareFormState, sizeIn } from './ShareForm';
import { useLateFocus } from './useLateFocus';
import { VariableRow } from './VariableRow';

const SAMPLE_PHOTOS = [
  { caption: '照片1', icon: 'store', hue: hues.primary },
  { caption: '照片2', icon: 'industry', hue: hues.success },
] as const;

/** For templates from earlier versions, which saved the sample itself as the template. */
const SAMPLE_NOTE = `这里的数字和“${SAMPLE_CUSTOMER}”都是示例，分享时不会换成实际数据。点“恢复模板”后再修改，即可自动填入实际数据。`;

const LINE_HEIGHT = 1.5;
const LEAST_LINES = 6;

/** Editable text box with the template, or with the sample text when there is none. */
export function TemplatePreview({
  form,
  state: { settings, template },
}: {
  form: ShareForm;
  state: ShareFormState;
}) {
  const router = useSafeRouter();
  const [isMenuOpen, setMenuOpen] = useState(false);
  const [field, focusSoon] = useLateFocus();
  const text = template ?? generatePreviewText(settings);
  const fontSize = sizeIn(String(settings.fontSize), 'fontSize');

  const insert = (variable: string) => {
    form.insertVariable(variable);
    setMenuOpen(false);
    focusSoon();
  };

  const openEditor = async () => {
    if (await form.storeTemplateForEditor()) router.push('/share-text-edit');
  };

  return (
    <Section
      title="实时预览"
      right={
        <>
          {template !== null && (
            <Button label="恢复模板" kind="text" tone="danger" small onPress={form.removeTemplate} />
          )}
          <Button label="全屏编辑" kind="text" small onPress={openEditor} />
        </>
      }
    >
      <View style={[styles.box, { maxWidth: sizeIn(String(settings.maxWidth), 'maxWidth') }]}>
        <TextField
          ref={field}
          lines={Math.max(LEAST_LINES, text.split('\n').length + 1)}
          placeholder="输入 @ 可插入变量..."
          value={text}
          onFocus={form.beginTemplate}
          onChangeText={form.editTemplate}
          style={{ fontSize, lineHeight: fontSize * LINE_HEIGHT }}
        />
        {template?.includes(SAMPLE_CUSTOMER) && (
          <Text variant="small" color={hues.warning.strong}>
            {SAMPLE_NOTE}
          </Text>
        )}
        <Button label="插入变量" icon="at" kind="soft" small onPress={() => setMenuOpen(true)} />
        {settings.showPhotos && <SamplePhotos />}
      </View>
      {isMenuOpen && <VariableMenu onInsert={insert} onClose={() => setMenuOpen(false)} />}
    </Section>
  );
}

function SamplePhotos() {
  return (
    <View style={styles.photos}>
      <Text variant="small" color={colors.textMuted}>
        现场照片：
      </Text>
      {SAMPLE_PHOTOS.map(({ caption, icon, hue }) => (
        <View key={caption} style={[styles.photo, { backgroundColor: hue.tint }]}>
          <Icon name={icon} size={iconSize.tab} color={hue.bright} />
          <Text variant="caption" color={hue.strong}>
            {caption}
          </Text>
        </View>
      ))}
    </View>
  );
}

function VariableMenu({ onInsert, onClose }: { onInsert: (variable: string) => void; onClose: () => void }) {
  return (
    <BottomSheet
      title="选择要插入的变量"
      onClose={onClose}
      footer={[{ label: '取消', kind: 'outline', onPress: onClose }]}
    >
      <Text variant="small" color={colors.textMuted}>
        变量将在分享时替换为实际数据
      </Text>
      {SHARE_VARIABLE_GROUPS.map(({ name, variables }) => (
        <View key={name}>
          <Text variant="emphasis">{name}</Text>
          {variables.map(({ variable, description }) => (
            <VariableRow key={variable} variable={variable} detail={description} onInsert={onInsert} />
          ))}
        </View>
      ))}
    </BottomSheet>
  );
}

const PHOTO_SIZE = 80;

const styles = StyleSheet.create({
  box: { width: '100%', alignSelf: 'center', gap: space.m, paddingVertical: space.s },
  photos: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  photo: {
    width: PHOTO_SIZE,
    height: PHOTO_SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    borderRadius: radius.field,
  },
});
