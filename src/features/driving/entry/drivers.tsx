import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import type { FuelDriver } from '@/records/driving';
import { BottomSheet, Button, Chip, colors, FieldLabel, IconButton, space, Text, TextField } from '@/ui';

import type { DriverEditor } from './DriverEditor';

interface DriverChipsProps {
  /** Null while they are not known. */
  drivers: readonly FuelDriver[] | null;
  /** Name of the selected driver. */
  chosen: string;
  onChoose: (driver: FuelDriver) => void;
  editor: DriverEditor;
}

/** A tap chooses a driver, a long press offers to rename or delete one. */
export function DriverChips({ drivers, chosen, onChoose, editor }: DriverChipsProps) {
  const [heldId, setHeldId] = useState<string | null>(null);
  return (
    <View>
      <View style={styles.head}>
        <FieldLabel label="选择驾驶员" />
        <IconButton icon="circle-plus" label="添加驾驶员" tone="primary" onPress={() => editor.open(null)} />
      </View>
      {drivers?.length === 0 && <Text color={colors.textMuted}>暂无可选驾驶员，点击右上角添加</Text>}
      <View style={styles.chips}>
        {drivers?.map((driver) => (
          <View key={driver.id} style={styles.chip}>
            <Chip
              label={driver.name}
              selected={driver.name === chosen}
              onPress={() => {
                setHeldId(null);
                onChoose(driver);
              }}
              onLongPress={() => setHeldId(heldId === driver.id ? null : driver.id)}
            />
            {heldId === driver.id && (
              <>
                <IconButton
                  icon="pen"
                  label="编辑驾驶员"
                  tone="primary"
                  onPress={() => {
                    setHeldId(null);
                    editor.open(driver);
                  }}
                />
                <IconButton
                  icon="trash-can"
                  label="删除驾驶员"
                  tone="danger"
                  onPress={() => editor.handleDeleteDriver(driver.id)}
                />
              </>
            )}
          </View>
        ))}
      </View>
    </View>
  );
}

export function DriverEditOverlay({ editor }: { editor: DriverEditor }) {
  const { isOpen, edited, isSaving } = useWatched(editor);
  if (!isOpen) return null;
  const save = edited
    ? { label: '保存修改', onPress: editor.handleEditDriver }
    : { label: '添加驾驶员', onPress: editor.handleAddDriver };
  return (
    <BottomSheet
      title={edited ? '编辑驾驶员' : '添加驾驶员'}
      backdrop="keyboard"
      onClose={editor.close}
      footer={[{ ...save, busy: isSaving }]}
    >
      <NameField editor={editor} />
      {edited && (
        <Button
          label="删除此驾驶员"
          icon="trash-can"
          kind="soft"
          tone="danger"
          onPress={() => editor.handleDeleteDriver(edited.id, { onDeleted: editor.close })}
        />
      )}
    </BottomSheet>
  );
}

function NameField({ editor }: { editor: DriverEditor }) {
  const { name, error } = useWatched(editor);
  return (
    <TextField
      label="驾驶员姓名"
      placeholder="请输入驾驶员姓名"
      value={name}
      error={error}
      onChangeText={editor.type}
    />
  );
}

const styles = StyleSheet.create({
  // Aligns the icon with the edge, not its larger touch area.
  head: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    marginRight: -space.m,
  },
  chips: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.s },
  chip: { flexDirection: 'row', alignItems: 'center', maxWidth: '100%' },
});
