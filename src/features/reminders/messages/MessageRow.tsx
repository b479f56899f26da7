import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { hasValue } from '@/records/base/fields';
import { Button, colors, Dot, hues, Icon, iconSize, ListCard, radius, space, Text } from '@/ui';

import type { LocalMessage } from './messageStore';
import { formatTime, rowLookOf } from './messageTexts';

interface MessageRowProps {
  message: LocalMessage;
  /** Given in batch mode only. */
  selected?: boolean;
  onPress: (message: LocalMessage) => unknown;
  onCustomer: (id: string) => void;
}

export const MessageRow = memo(function MessageRow({
  message,
  selected,
  onPress,
  onCustomer,
}: MessageRowProps) {
  const { type, title, content, is_read, created_at, customerId } = message;
  const { icon, color, tint } = rowLookOf(type);
  return (
    <View style={is_read && selected === undefined && styles.read}>
      <ListCard label={title} selected={selected} onPress={() => onPress(message)}>
        <View style={styles.row}>
          <View style={[styles.icon, { backgroundColor: tint }]}>
            <Icon name={icon} color={color} size={iconSize.button} />
          </View>
          <View style={styles.texts}>
            <View style={styles.heading}>
              {!is_read && <Dot color={hues.danger.bright} />}
              <Text variant={is_read ? 'field' : 'emphasis'} numberOfLines={1} style={styles.title}>
                {title}
              </Text>
              <Text variant="caption" color={colors.textMuted}>
                {formatTime(created_at)}
              </Text>
            </View>
            <Text color={colors.textSecondary} numberOfLines={2}>
              {content}
            </Text>
            {hasValue(customerId) && (
              <View style={styles.customer}>
                <Button
                  label="查看客户"
                  icon="user"
                  kind="soft"
                  small
                  onPress={() => onCustomer(String(customerId))}
                />
              </View>
            )}
          </View>
        </View>
      </ListCard>
    </View>
  );
});

const ICON_GROUND = 40;

const styles = StyleSheet.create({
  read: { opacity: 0.7 },
  row: { flexDirection: 'row', gap: space.m },
  icon: {
    width: ICON_GROUND,
    height: ICON_GROUND,
    borderRadius: radius.field,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: { flex: 1, gap: space.xs },
  heading: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  title: { flex: 1 },
  customer: { alignSelf: 'flex-start', marginTop: space.xs },
});
