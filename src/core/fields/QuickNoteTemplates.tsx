import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useOnFocus } from '@/core/navigation/focus';
import { CountBadge } from '@/ui/basics/badges';
import { Icon, type IconName } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { Button, IconButton } from '@/ui/controls/Button';
import { TextField } from '@/ui/controls/TextField';
import { showAlert } from '@/ui/dialogs';

import {
  addCustomTemplate,
  DEFAULT_TEMPLATES,
  type FrequentNote,
  getCustomTemplates,
  getFrequentNotes,
  removeCustomTemplate,
  resetNoteUsage,
  trackNoteUsage,
} from './quickNotes';

/** More templates would push the rest of the form out of sight. */
const SHOWN_AT_FIRST = 6;

/** Note templates below a note field. A tap passes the text to `onSelect`. */
export function QuickNoteTemplates({ onSelect }: { onSelect: (text: string) => void }) {
  const [frequent, setFrequent] = useState<FrequentNote[]>([]);
  const [own, setOwn] = useState<string[]>([]);
  const [isExpanded, setExpanded] = useState(false);

  const showFrequent = () => getFrequentNotes().then(setFrequent);
  useOnFocus(() => {
    void getFrequentNotes().then(setFrequent);
    void getCustomTemplates().then(setOwn);
  });

  const select = (text: string) => {
    onSelect(text);
    void trackNoteUsage(text).then(showFrequent);
  };
  const builtIn = DEFAULT_TEMPLATES.filter(({ label }) => !own.includes(label));
  const isLong = builtIn.length > SHOWN_AT_FIRST;

  return (
    <View style={styles.panel}>
      {frequent.length > 0 && (
        <Group title="常用备注" icon="fire" color={hues.orange.bright}>
          {frequent.map(({ label, icon, color, count }) => (
            <NoteChip
              key={label}
              label={label}
              icon={icon}
              color={color}
              count={count}
              onPress={() => select(label)}
              onRemove={() => void resetNoteUsage(label).then(showFrequent)}
            />
          ))}
        </Group>
      )}
      {own.length > 0 && (
        <Group title="我的模板" icon="star" color={hues.warning.bright}>
          {own.map((label) => (
            <NoteChip
              key={label}
              label={label}
              icon="note-sticky"
              color={hues.warning.bright}
              onPress={() => select(label)}
              onRemove={() => void removeCustomTemplate(label).then(setOwn)}
            />
          ))}
        </Group>
      )}
      <NewTemplate own={own} onAdded={setOwn} />
      <Group
        title="快捷备注"
        icon="bolt"
        color={hues.primary.bright}
        right={
          isLong && (
            <Button
              label={isExpanded ? '收起' : `更多(${builtIn.length})`}
              kind="text"
              small
              onPress={() => setExpanded(!isExpanded)}
            />
          )
        }
      >
        {builtIn.slice(0, isExpanded ? undefined : SHOWN_AT_FIRST).map((template) => (
          <NoteChip key={template.label} {...template} onPress={() => select(template.label)} />
        ))}
      </Group>
    </View>
  );
}

type GroupProps = { title: string; icon: IconName; color: string; right?: ReactNode; children: ReactNode };

function Group({ title, icon, color, right, children }: GroupProps) {
  return (
    <View>
      <View style={[styles.heading, !!right && styles.toEdge]}>
        <Icon name={icon} size={13} color={color} />
        <Text variant="small" strong color={colors.textSecondary} style={styles.title}>
          {title}
        </Text>
        {right}
      </View>
      <View style={styles.chips}>{children}</View>
    </View>
  );
}

type NoteChipProps = {
  label: string;
  icon: IconName;
  color: string;
  count?: number;
  onPress: () => void;
  onRemove?: () => void;
};

function NoteChip({ label, icon, color, count, onPress, onRemove }: NoteChipProps) {
  return (
    <View style={styles.place}>
      <Touchable onPress={onPress} aria-label={label} style={styles.touch}>
        <View style={[styles.chip, { borderColor: `${color}66`, backgroundColor: `${color}14` }]}>
          <Icon name={icon} size={13} color={color} />
          <Text variant="small" textBreakStrategy="balanced" style={styles.label}>
            {label}
          </Text>
          {count !== undefined && <CountBadge count={count} bg={color} />}
        </View>
      </Touchable>
      {onRemove && (
        <IconButton
          icon="circle-xmark"
          label={`移除${label}`}
          size={16}
          color={colors.disabled}
          onPress={onRemove}
        />
      )}
    </View>
  );
}

type NewTemplateProps = { own: string[]; onAdded: (templates: string[]) => void };

/** A button that turns into the field for a template of the user's own. */
function NewTemplate({ own, onAdded }: NewTemplateProps) {
  const [text, setText] = useState<string | null>(null);
  if (text === null) {
    return (
      <View style={styles.add}>
        <Button label="添加自定义模板" icon="plus" kind="text" small onPress={() => setText('')} />
      </View>
    );
  }
  const add = async (typed: string) => {
    const template = typed.trim();
    if (!template) return;
    if (own.includes(template) || DEFAULT_TEMPLATES.some(({ label }) => label === template)) {
      showAlert('提示', '该模板已存在');
      return;
    }
    const templates = await addCustomTemplate(template);
    // A template that couldn't be saved stays in the field.
    if (!templates.includes(template)) return;
    onAdded(templates);
    setText(null);
  };
  return (
    <TextField
      value={text}
      onChangeText={setText}
      placeholder="输入备注内容"
      maxLength={50}
      autoFocus
      returnKeyType="done"
      submitBehavior="submit"
      onSubmitEditing={({ nativeEvent }) => void add(nativeEvent.text)}
      right={
        <>
          <IconButton
            icon="check"
            label="添加"
            tone="primary"
            disabled={!text.trim()}
            onPress={() => add(text)}
          />
          <IconButton icon="xmark" label="取消" onPress={() => setText(null)} />
        </>
      }
    />
  );
}

const styles = StyleSheet.create({
  panel: { gap: space.s },
  heading: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 32 },
  title: { flex: 1 },
  chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  place: { flexDirection: 'row', maxWidth: '100%' },
  touch: { minHeight: MIN_TOUCH_SIZE, flexShrink: 1, justifyContent: 'center' },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 34,
    paddingHorizontal: space.m,
    borderWidth: 1,
    borderRadius: radius.pill,
  },
  label: { flexShrink: 1 },
  // Aligns the button's text, not its padding, with the edge.
  toEdge: { marginRight: -space.s },
  add: { alignSelf: 'flex-start', marginLeft: -space.s },
});
