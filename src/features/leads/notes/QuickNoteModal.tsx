import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { dismissKeyboard } from '@/platform/keyboard';
import type { Lead } from '@/records/base/leadTypes';
import { useKeptInput } from '@/records/forms/keptInput';
import {
  Button,
  type ButtonProps,
  CardDialog,
  Chip,
  colors,
  FieldLabel,
  showAlert,
  space,
  Text,
  TextField,
} from '@/ui';

import { leadName } from '../rules/nameAndStatus';
import { changeNoteTemplate, DEFAULT_QUICK_NOTES, readNoteTemplates } from './noteTemplates';

interface QuickNoteModalProps {
  customer: Lead;
  /** Gets the trimmed note. */
  onSave: (note: string) => void;
  onClose: () => void;
}

/** A short note for a lead, typed or taken from the user's templates. */
export function QuickNoteModal({ customer, onSave, onClose }: QuickNoteModalProps) {
  const [note, setNote] = useState('');
  const [templates, setTemplates] = useState(DEFAULT_QUICK_NOTES);
  /** Set while the template editor is open; `template` is null for a new one. */
  const [edited, setEdited] = useState<{ template: string | null } | null>(null);
  useEffect(() => void readNoteTemplates().then(setTemplates), []);
  const input = {
    current: () => ({ form: { note }, baseline: { note: '' } }),
    edit: (kept: { note?: string }) => setNote((typed) => typed || (kept.note ?? '')),
  };
  useKeptInput(['lead note', customer.id], input, true);

  const close = () => {
    dismissKeyboard();
    onClose();
  };
  const save = () => {
    onSave(note.trim());
    close();
  };
  const handleSaveEdit = (old: string | null, text: string | null) => {
    if (text !== null && text !== old && templates.includes(text))
      return showAlert('提示', '已存在相同的常用备注');
    setEdited(null);
    void changeNoteTemplate(templates, old, text).then(setTemplates);
  };

  return (
    <>
      <CardDialog
        title="添加跟进备注"
        locked
        onClose={close}
        onBack={dismissKeyboard}
        buttons={[
          { label: '取消', onPress: close },
          { label: '保存', disabled: !note.trim(), onPress: save },
        ]}
      >
        <Text color={colors.textMuted} numberOfLines={1}>
          {leadName(customer)}
        </Text>
        <TextField lines={3} placeholder="输入跟进备注..." value={note} onChangeText={setNote} />
        <View>
          <View style={styles.heading}>
            <FieldLabel label="常用备注（长按可编辑）" />
            <Button
              label="新增"
              icon="plus"
              kind="text"
              small
              onPress={() => setEdited({ template: null })}
            />
          </View>
          <View style={styles.chips}>
            {templates.map((template) => (
              <Chip
                key={template}
                label={template}
                selected={template === note}
                onPress={() => setNote(template)}
                onLongPress={() => setEdited({ template })}
              />
            ))}
            {templates.length === 0 && (
              <Text color={colors.textMuted}>暂无常用备注，点右上角「新增」添加</Text>
            )}
          </View>
        </View>
      </CardDialog>
      {edited && (
        <TemplateEditor
          template={edited.template}
          onSave={(text) => handleSaveEdit(edited.template, text)}
          onClose={() => setEdited(null)}
        />
      )}
    </>
  );
}

interface TemplateEditorProps {
  template: string | null;
  /** Called with null to delete the template. */
  onSave: (text: string | null) => void;
  onClose: () => void;
}

function TemplateEditor({ template, onSave, onClose }: TemplateEditorProps) {
  const [text, setText] = useState(template ?? '');
  const deletion: ButtonProps[] =
    template === null ? [] : [{ label: '删除', tone: 'danger', onPress: () => onSave(null) }];
  return (
    <CardDialog
      title={template === null ? '新增常用备注' : '编辑常用备注'}
      onClose={onClose}
      buttons={[
        ...deletion,
        { label: '取消', onPress: onClose },
        { label: '保存', disabled: !text.trim(), onPress: () => onSave(text.trim()) },
      ]}
    >
      <TextField lines={2} autoFocus placeholder="输入常用备注内容" value={text} onChangeText={setText} />
    </CardDialog>
  );
}

const styles = StyleSheet.create({
  heading: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
});
