import { Fragment } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, radius, space } from '../basics/theme';
import { Touchable } from '../basics/Touchable';
import { Button } from '../controls/Button';
import { CardFrame } from '../overlay/CardFrame';
import { Overlay } from '../overlay/Overlay';

export type ActionItem<Key extends string = string> = {
  key: Key;
  label: string;
  icon: IconName;
  hint?: string;
  /** Destroys something: red, and best placed last. */
  danger?: boolean;
  color?: string;
};

export type ActionSheetProps<Key extends string = string> = {
  visible: boolean;
  title?: string;
  subtitle?: string;
  items: readonly ActionItem<Key>[];
  onSelect: (key: Key) => unknown;
  /** After a choice too: the sheet stays until `visible` is taken back. */
  onClose: () => void;
};

const WIDEST = 340;

/** What can be done with a pressed or chosen item. */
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
            {items.map((item, index) => (
              <Fragment key={item.key}>
                {index > 0 && index === firstDanger && <View style={styles.line} />}
                <ActionRow
                  item={item}
                  onPress={() => {
                    void onSelect(item.key);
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

export default ActionSheet;

function ActionRow({ item, onPress }: { item: ActionItem; onPress: () => void }) {
  const { label, icon, hint, danger, color } = item;
  const ink = danger ? hues.danger.strong : (color ?? colors.text);
  return (
    <Touchable
      onPress={onPress}
      aria-label={label}
      style={styles.row}
      pressedStyle={{ backgroundColor: colors.page }}
    >
      <View style={[styles.badge, { backgroundColor: danger ? hues.danger.tint : colors.page }]}>
        <Icon name={icon} color={ink} />
      </View>
      <View style={styles.texts}>
        <Text color={ink}>{label}</Text>
        {!!hint && (
          <Text variant="small" color={colors.textMuted} numberOfLines={1}>
            {hint}
          </Text>
        )}
      </View>
      <Icon name="chevron-right" size={12} color={colors.disabled} />
    </Touchable>
  );
}

const BADGE = 36;

const styles = StyleSheet.create({
  card: { flexShrink: 1, paddingTop: space.l },
  header: { paddingHorizontal: space.l, paddingBottom: space.s, gap: 2 },
  rows: { flexGrow: 0, flexShrink: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 52,
    paddingHorizontal: space.l,
  },
  line: { height: 1, marginVertical: space.xs, backgroundColor: colors.border },
  badge: {
    width: BADGE,
    height: BADGE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1 },
  footer: { padding: space.l, paddingTop: space.s },
});
