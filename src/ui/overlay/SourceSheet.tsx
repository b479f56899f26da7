import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, iconSize, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { Button } from '../controls/Button';
import { BottomSheet } from './BottomSheet';

type SourceSheetProps<Key extends string> = {
  title: string;
  sources: readonly { key: Key; icon: IconName; label: string; hint?: string }[];
  /** Called after `onClose`, unless the sheet `staysOpen`. */
  onSelect: (key: Key) => unknown;
  /** Keeps the sheet open until the caller closes it, so that the user can try another source. */
  staysOpen?: boolean;
  onClose: () => void;
};

/** Asks where a picture or file comes from. */
export function SourceSheet<Key extends string>({
  title,
  sources,
  onSelect,
  staysOpen,
  onClose,
}: SourceSheetProps<Key>) {
  return (
    <BottomSheet title={title} onClose={onClose}>
      <View>
        {sources.map(({ key, icon, label, hint }) => (
          <Touchable
            key={key}
            aria-label={label}
            style={styles.row}
            onPress={() => {
              if (staysOpen) return onSelect(key);
              onClose();
              void onSelect(key);
            }}
          >
            <View style={[styles.icon, { backgroundColor: hues.primary.tint }]}>
              <Icon name={icon} size={iconSize.button} color={hues.primary.strong} />
            </View>
            <View style={styles.texts}>
              <Text>{label}</Text>
              {!!hint && (
                <Text variant="small" color={colors.textMuted}>
                  {hint}
                </Text>
              )}
            </View>
          </Touchable>
        ))}
      </View>
      <Button label="取消" kind="soft" tone="neutral" onPress={onClose} />
    </BottomSheet>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m, minHeight: 60 },
  icon: { width: 44, height: 44, borderRadius: 22, alignItems: 'center', justifyContent: 'center' },
  texts: { flex: 1 },
});
