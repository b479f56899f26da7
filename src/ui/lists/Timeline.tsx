import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Icon, type IconName } from '../basics/Icon';
import { Text } from '../basics/Text';
import { colors, hues, space } from '../basics/theme';

type TimelineEntry = {
  key: string;
  /** Colour of the dot. */
  color?: string;
  icon?: IconName;
  /** Position in a sequence, shown in the dot. */
  number?: number;
  content: ReactNode;
};

/** Events one under the other, with a dot and a line at the left. */
export function Timeline({ entries }: { entries: readonly TimelineEntry[] }) {
  return (
    <View>
      {entries.map(({ key, ...entry }, index) => (
        <TimelineItem key={key} {...entry} last={index === entries.length - 1} />
      ))}
    </View>
  );
}

type TimelineItemProps = Omit<TimelineEntry, 'key'> & { /** Has no line below. */ last?: boolean };

/** One event, for lists that are drawn piece by piece. */
export function TimelineItem({
  color = hues.primary.bright,
  icon,
  number,
  content,
  last,
}: TimelineItemProps) {
  return (
    <View style={styles.item}>
      <View style={styles.rail}>
        <View
          style={[styles.dot, (icon || number !== undefined) && styles.iconDot, { backgroundColor: color }]}
        >
          {icon && <Icon name={icon} size={12} color={colors.onStrong} />}
          {number !== undefined && (
            <Text variant="caption" strong color={colors.onStrong} maxFontSizeMultiplier={1}>
              {number}
            </Text>
          )}
        </View>
        {!last && <View style={styles.line} />}
      </View>
      <View style={[styles.content, last && styles.end]}>{content}</View>
    </View>
  );
}

const DOT = 12;

const styles = StyleSheet.create({
  item: { flexDirection: 'row', gap: space.m },
  rail: { width: 26, alignItems: 'center' },
  dot: {
    width: DOT,
    height: DOT,
    marginVertical: 5,
    borderRadius: DOT / 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  iconDot: { width: 26, height: 26, marginVertical: 0, borderRadius: 13 },
  line: { flex: 1, width: 2, backgroundColor: colors.border },
  content: { flex: 1, paddingBottom: space.l },
  end: { paddingBottom: 0 },
});
