import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';
import { withChosenTags } from '@/records/base/leadTags';
import type { Lead } from '@/records/base/leadTypes';
import {
  Button,
  CardDialog,
  Chip,
  colors,
  FieldLabel,
  Icon,
  MIN_TOUCH_SIZE,
  showAlert,
  space,
  Text,
  TextField,
  Touchable,
} from '@/ui';

import { leadName } from '../rules/nameAndStatus';
import { addFollowUpTag, removeFollowUpTag, renameFollowUpTag } from './tagLibrary';
import { getTagColor, parseTags } from './tagText';

interface TagSheetModalProps {
  customer: Lead;
  library: readonly string[];
  /** Library changes are stored immediately, even if the dialog is then cancelled. */
  onLibraryChange: (library: string[]) => void;
  onSave: (tags: string[]) => void;
  onClose: () => void;
}

const filled = (tag: string) => ({ bg: getTagColor(tag).text, text: colors.onStrong });

/** Dialog for choosing a lead's tags and editing the tag library. */
export function TagSheetModal({ customer, library, onLibraryChange, onSave, onClose }: TagSheetModalProps) {
  const [shown, setShown] = useState(customer);
  const [chosen, setChosen] = useState(() => [...new Set(parseTags(customer.follow_up_tag))]);
  // A colleague may have changed the tags while the dialog was open: keep both changes.
  if (customer !== shown) {
    setShown(customer);
    setChosen(parseTags(withChosenTags(customer.follow_up_tag, chosen, shown.follow_up_tag)));
  }
  const [newTag, setNewTag] = useState('');
  const [renamed, setRenamed] = useState<{ tag: string; text: string } | null>(null);

  const choose = (tag: string) => setChosen((tags) => [...new Set([...tags, tag])]);
  const drop = (tag: string) => setChosen((tags) => tags.filter((other) => other !== tag));
  const startRename = (tag: string) => setRenamed({ tag, text: tag });

  const askAbout = (tag: string) =>
    showAlert('标签操作', `「${tag}」`, [
      { text: '取消', style: 'cancel' },
      { text: '改名', onPress: () => startRename(tag) },
      { text: '移除', style: 'destructive', onPress: () => drop(tag) },
    ]);
  const remove = (tag: string) => {
    drop(tag);
    return removeFollowUpTag(tag, library).then(onLibraryChange);
  };
  const rename = (text: string) => {
    const name = text.trim();
    if (!renamed || !name) return showAlert('提示', '请输入新的标签名称');
    setChosen((tags) => [...new Set(tags.map((tag) => (tag === renamed.tag ? name : tag)))]);
    setRenamed(null);
    void renameFollowUpTag(renamed.tag, name, library).then(onLibraryChange);
  };
  const add = (text: string) => {
    const tag = text.trim();
    if (!tag) return showAlert('提示', '请输入自定义标签内容');
    choose(tag);
    setNewTag('');
    void addFollowUpTag(tag, library).then(onLibraryChange);
  };
  const save = () => {
    onSave(chosen);
    onClose();
  };

  return (
    <CardDialog
      title="设置跟进标签"
      locked
      onClose={onClose}
      onOutside={dismissKeyboard}
      buttons={[
        { label: '取消', onPress: onClose },
        { label: '保存', onPress: save },
      ]}
    >
      <Text color={colors.textMuted} numberOfLines={1}>
        {leadName(customer)}
      </Text>
      <View>
        <FieldLabel label="已选（长按可编辑 / 移除）" />
        <ScrollView {...chipArea}>
          {chosen.map((tag) => (
            <Chip key={tag} label={tag} selected colors={filled(tag)} onLongPress={() => askAbout(tag)} />
          ))}
          {chosen.length === 0 && (
            <Text color={colors.textMuted} style={styles.none}>
              尚未选择标签
            </Text>
          )}
        </ScrollView>
      </View>
      <View>
        <FieldLabel label="候选标签（长按改名，点 × 删除）" />
        <ScrollView {...chipArea}>
          {library.map((tag) => (
            <View key={tag} style={styles.candidate}>
              <View style={styles.shrink}>
                <Chip
                  label={tag}
                  selected={chosen.includes(tag)}
                  colors={filled(tag)}
                  onPress={() => (chosen.includes(tag) ? drop(tag) : choose(tag))}
                  onLongPress={() => startRename(tag)}
                />
              </View>
              <Touchable aria-label={`删除${tag}`} onPress={() => remove(tag)} style={styles.cross}>
                <Icon name="xmark" size={12} color={colors.textMuted} />
              </Touchable>
            </View>
          ))}
        </ScrollView>
      </View>
      {renamed && (
        <EntryRow
          key={renamed.tag}
          autoFocus
          placeholder={`给「${renamed.tag}」改名`}
          button="改名"
          value={renamed.text}
          onChange={(text) => setRenamed({ ...renamed, text })}
          onSubmit={rename}
        />
      )}
      <EntryRow
        placeholder="新增标签，如：已发合同"
        button="添加"
        value={newTag}
        onChange={setNewTag}
        onSubmit={add}
      />
    </CardDialog>
  );
}

interface EntryRowProps {
  placeholder: string;
  button: string;
  value: string;
  onChange: (text: string) => void;
  onSubmit: (text: string) => void;
  autoFocus?: boolean;
}

function EntryRow({ button, onChange, onSubmit, ...field }: EntryRowProps) {
  return (
    <View style={styles.entry}>
      <TextField
        {...field}
        returnKeyType="done"
        onChangeText={onChange}
        onSubmitEditing={({ nativeEvent }) => onSubmit(nativeEvent.text)}
        wrapperStyle={styles.grow}
      />
      <Button label={button} kind="soft" small onPress={() => onSubmit(field.value)} />
    </View>
  );
}

const styles = StyleSheet.create({
  // Two and a half rows: the cut-off row shows that the area scrolls.
  area: { maxHeight: 2.5 * MIN_TOUCH_SIZE },
  chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  none: { lineHeight: MIN_TOUCH_SIZE },
  candidate: { flexDirection: 'row', maxWidth: '100%' },
  shrink: { flexShrink: 1 },
  cross: { width: space.xl + space.xs, alignItems: 'center', justifyContent: 'center' },
  entry: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
});

const chipArea = {
  style: styles.area,
  contentContainerStyle: styles.chips,
  nestedScrollEnabled: true,
  keyboardShouldPersistTaps: 'handled',
} as const;
