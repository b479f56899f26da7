import { useEffect, useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';

import { reasonOf } from '@/core/lib/errors';
import { Badge, Button, CardDialog, colors, EmptyState, hues, Loading, space, SyncBadge, Text } from '@/ui';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { dropSave, readWaitingSaves, retrySave, type WaitingSave } from './waitingSaves';

/** Share of the window's height. With title and button, the dialog stays below 70 %. */
const LIST_HEIGHT = 0.5;

/**
 * Lists everything that the backend hasn't accepted. The user can discard each entry, and retry those that were
 * refused.
 */
export function WaitingDialog({ onClose }: { onClose: () => void }) {
  const [items, setItems] = useState<WaitingSave[] | null>(null);
  const { height } = useWindowDimensions();
  const read = () => readWaitingSaves().then(setItems);
  useEffect(() => void read(), []);

  const retry = async (save: WaitingSave) => {
    await retrySave(save).catch((error: unknown) =>
      showToast({ kind: 'error', title: '未能上传', text: reasonOf(error) }),
    );
    await read();
  };
  const askToDrop = (save: WaitingSave) =>
    showAlert('提示', '放弃后不会上传，也无法找回。', [
      { text: '取消', style: 'cancel' },
      {
        text: '放弃',
        style: 'destructive',
        onPress: () =>
          void dropSave(save)
            .catch((error: unknown) => showToast({ kind: 'error', title: '操作失败', text: reasonOf(error) }))
            .then(read),
      },
    ]);

  return (
    <CardDialog
      title="待同步明细"
      onClose={onClose}
      buttons={[{ label: '关闭', onPress: onClose }]}
      ownScroll
    >
      {items ? (
        <FlatList
          data={items}
          keyExtractor={({ key }) => key}
          renderItem={({ item }) => (
            <WaitingRow save={item} onRetry={() => retry(item)} onDrop={() => askToDrop(item)} />
          )}
          ListEmptyComponent={<EmptyState title="当前没有待同步的客户或线索" />}
          style={{ maxHeight: height * LIST_HEIGHT }}
        />
      ) : (
        <Loading size="small" />
      )}
    </CardDialog>
  );
}

function WaitingRow({
  save: { kind, name, lines, refused },
  onRetry,
  onDrop,
}: {
  save: WaitingSave;
  onRetry: () => Promise<void>;
  onDrop: () => void;
}) {
  const hue = kind === '客户' ? hues.primary : hues.purple;
  return (
    <View style={styles.item}>
      <View style={styles.head}>
        <Badge label={kind} bg={hue.tint} text={hue.strong} />
        <Text numberOfLines={1} style={styles.name}>
          {name}
        </Text>
        <SyncBadge isWaiting={refused === undefined} isRefused={refused !== undefined} />
      </View>
      {lines.map((line, index) => (
        <Text key={index} variant="caption" color={colors.textMuted}>
          {line}
        </Text>
      ))}
      {refused !== undefined && (
        <Text variant="caption" color={hues.danger.strong}>
          {refused}
        </Text>
      )}
      <View style={styles.buttons}>
        {refused !== undefined && <Button label="重试" small onPress={onRetry} />}
        <Button label="放弃" small kind="outline" onPress={onDrop} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  item: {
    gap: space.xs,
    paddingHorizontal: space.l,
    paddingVertical: space.m,
    borderBottomWidth: StyleSheet.hairlineWidth,
    borderBottomColor: colors.border,
  },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  name: { flex: 1 },
  buttons: { flexDirection: 'row', justifyContent: 'flex-end', gap: space.s },
});
