import { Fragment } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import type { IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, space } from '../basics/theme';
import { Button } from '../controls/Button';
import { CardFrame } from '../overlay/CardFrame';
import { Overlay } from '../overlay/Overlay';
import { ActionRow, type ActionRowProps } from './ActionRow';

/** Destructive actions should come last. */
export type ActionItem<Key extends string = string> = Omit<ActionRowProps, 'onPress' | 'icon'> & {
  key: Key;
  icon: IconName;
};

type ActionSheetProps<Key extends string = string> = {
  visible: boolean;
  title?: string;
  subtitle?: string;
  items: readonly ActionItem<Key>[];
  onSelect: (key: Key) => unknown;
  /** Also called after a choice. The sheet stays open until `visible` is false. */
  onClose: () => void;
};

const WIDEST = 340;

/** Menu of actions for an item. */
export function ActionSheet<Key extends string>({ visible, ...sheet }: ActionSheetProps<Key>) {
  const { title, subtitle, items, onSelect, onClose } = sheet;
  if (!visible) return null;
  const firstDanger = items.findIndex(({ danger }) => danger);
  return (
    <Overlay onBack={onClose}>
      <CardFrame label={title} onOutside={onClose} maxWidth={WIDEST}>
        <View style={styles.card}>
          {!!(title || subtitle) && (
            <View style={styles.header}>
              {!!title && (
                <Text variant="title" align="center" numberOfLines={1} role="heading">
                  {title}
                </Text>
              )}
              {!!subtitle && (
                <Text variant="small" color={colors.textMuted} align="center" numberOfLines={1}>
                  {subtitle}
                </Text>
              )}
            </View>
          )}
          <ScrollView style={styles.rows} showsVerticalScrollIndicator={false}>
            {items.map(({ key, ...item }, index) => (
              <Fragment key={key}>
                {index > 0 && index === firstDanger && <View style={styles.line} />}
                <ActionRow
                  {...item}
                  onPress={() => {
                    void onSelect(key);
                    onClose();
                  }}
                />
              </Fragment>
            ))}
          </ScrollView>
          <View style={styles.footer}>
            <Button label="取消" kind="soft" tone="neutral" onPress={onClose} />
          </View>
        </View>
      </CardFrame>
    </Overlay>
  );
}

const styles = StyleSheet.create({
  card: { flexShrink: 1, paddingTop: space.l },
  header: { paddingHorizontal: space.l, paddingBottom: space.s, gap: 2 },
  rows: { flexGrow: 0, flexShrink: 1 },
  line: { height: 1, marginVertical: space.xs, backgroundColor: colors.border },
  footer: { padding: space.l, paddingTop: space.s },
});
