import { StyleSheet, View } from 'react-native';

import { weekdayText } from '@/core/lib/dateText';
import { getStatsVisitColor } from '@/records/vocabulary/statusColors';
import {
  Badge,
  colors,
  hues,
  Icon,
  type IconName,
  MIN_TOUCH_SIZE,
  radius,
  space,
  Text,
  Touchable,
} from '@/ui';

import { type CustomerVisitGroup, type StatsVisitRow, visitDateText } from '../../counting/visitRows';

/** The lines of the visit card. Each is a row of the tab's list and draws its own part of the card. */

interface GroupHeadProps {
  group: CustomerVisitGroup;
  number: number;
  isOpen: boolean;
  onToggle: (customerId: string) => void;
}

export function GroupHead({ group, number, isOpen, onToggle }: GroupHeadProps) {
  const { customer_id, shop_sign_name, visit_count } = group;
  return (
    <View style={cardParts.middle}>
      <Touchable
        repeat
        aria-expanded={isOpen}
        aria-label={`${number}. ${shop_sign_name} ${visit_count}次`}
        onPress={() => onToggle(customer_id)}
        style={[styles.line, styles.head]}
      >
        <Text color={colors.textMuted}>{`${number}.`}</Text>
        <Text strong numberOfLines={1} style={styles.grow}>
          {shop_sign_name}
        </Text>
        <View>
          <Badge label={`${visit_count}次`} bg={hues.success.tint} text={hues.success.strong} />
        </View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={14} color={colors.disabled} />
      </Touchable>
    </View>
  );
}

export function VisitLine({
  row,
  onLongPress,
}: {
  row: StatsVisitRow;
  onLongPress: (row: StatsVisitRow) => void;
}) {
  const { kind, visit_type, visit_date, note } = row;
  const { tint, strong } = kind === 'onsite' ? hues.success : hues.primary;
  const label = kind === 'phone' ? '电话' : visit_type === '首次拜访' ? '首次' : '实地';
  const status = row.customer_status || row.status;
  return (
    <View style={cardParts.middle}>
      <Touchable role="article" onLongPress={() => onLongPress(row)} style={styles.visit}>
        <View style={[styles.line, styles.tags]}>
          <Badge label={label} bg={tint} text={strong} />
          <Text variant="small" color={colors.textSecondary}>
            {`${visitDateText(visit_date)} ${weekdayText(visit_date)}`}
          </Text>
          {!!status && <Badge label={status} {...getStatsVisitColor(status)} />}
        </View>
        {!!note && (
          <Text variant="small" color={colors.textMuted} numberOfLines={1}>
            {note}
          </Text>
        )}
      </Touchable>
    </View>
  );
}

export function ContactLines({ row: { contact_name, phone, address } }: { row: StatsVisitRow }) {
  const line = (icon: IconName, text: string) => (
    <View style={styles.line}>
      <Icon name={icon} size={12} color={colors.disabled} aligned />
      <Text variant="small" color={colors.textMuted} numberOfLines={1} style={styles.grow}>
        {text}
      </Text>
    </View>
  );
  return (
    <View style={[cardParts.middle, styles.contact]}>
      {line('user', `${contact_name} · ${phone}`)}
      {line('location-dot', address)}
    </View>
  );
}

const sides = {
  paddingHorizontal: space.l,
  backgroundColor: colors.surface,
  borderColor: colors.border,
  borderLeftWidth: 1,
  borderRightWidth: 1,
};

export const cardParts = StyleSheet.create({
  top: {
    ...sides,
    paddingVertical: space.s,
    borderTopWidth: 1,
    borderTopLeftRadius: radius.card,
    borderTopRightRadius: radius.card,
  },
  middle: sides,
  bottom: {
    ...sides,
    height: radius.card,
    borderBottomWidth: 1,
    borderBottomLeftRadius: radius.card,
    borderBottomRightRadius: radius.card,
  },
});

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  grow: { flex: 1 },
  head: { minHeight: 48, borderTopWidth: 1, borderColor: colors.border },
  tags: { flexWrap: 'wrap', rowGap: space.xs },
  visit: {
    justifyContent: 'center',
    gap: space.xs,
    minHeight: MIN_TOUCH_SIZE,
    marginBottom: space.xs,
    padding: space.s,
    backgroundColor: colors.pressed,
    borderRadius: radius.field,
  },
  contact: { gap: space.xs, paddingTop: space.xs, paddingBottom: space.m },
});
