import { StyleSheet, View } from 'react-native';

import { shortDate } from '@/core/lib/dateText';
import { getCustomerBadgeColor } from '@/records/vocabulary/statusColors';
import { Badge, colors, expiryColors, hues, Icon, type IconName, ListCard, space, Text } from '@/ui';

import { type ExpiringEntry, getStatusText, nearerDays, pickWorseLevel, tagOf } from './expiry';

export function ExpiringCard({ entry, onPress }: { entry: ExpiringEntry; onPress: (id: string) => void }) {
  const { daysUntilRenewal: renewal, daysUntilContract: contract } = entry;
  const nearer = nearerDays(entry);
  const tag = tagOf(pickWorseLevel(renewal, contract));
  return (
    <ListCard stripe={expiryColors(nearer).text} onPress={() => onPress(entry.id)}>
      <View style={styles.head}>
        <View style={styles.texts}>
          <Text variant="emphasis" numberOfLines={2}>
            {entry.shop_sign_name || entry.name}
          </Text>
          <Text variant="small" color={colors.textMuted} numberOfLines={1}>
            {entry.address || '未设置地址'}
          </Text>
        </View>
        <View style={styles.badges}>
          {renewal !== undefined && <DaysBadge label={`续约 ${getStatusText(renewal)}`} days={renewal} />}
          {contract !== undefined && <DaysBadge label={`合同 ${getStatusText(contract)}`} days={contract} />}
          {!!tag && <DaysBadge label={tag} days={nearer} />}
        </View>
      </View>
      {renewal !== undefined && (
        <DateLine
          icon="calendar-check"
          color={hues.success.bright}
          text={`续约：${shortDate(entry.renewal_date)}`}
        />
      )}
      {contract !== undefined && (
        <DateLine
          icon="file-contract"
          color={hues.warning.bright}
          text={`合同：${shortDate(entry.contract_expiry_date)}`}
        />
      )}
      <View style={styles.line}>
        <View style={styles.tags}>
          {!!entry.status && <Badge label={entry.status} {...getCustomerBadgeColor(entry.status)} />}
          {!!entry.business_type && <Badge label={entry.business_type} />}
        </View>
        <Icon name="chevron-right" size={12} color={colors.disabled} />
      </View>
    </ListCard>
  );
}

/** Badge with the days left. Without a view around it, the badge would align itself to the left. */
function DaysBadge({ label, days }: { label: string; days: number }) {
  return (
    <View>
      <Badge label={label} {...expiryColors(days)} />
    </View>
  );
}

function DateLine({ icon, color, text }: { icon: IconName; color: string; text: string }) {
  return (
    <View style={styles.line}>
      <Icon name={icon} size={14} color={color} aligned />
      <Text variant="small" color={colors.textSecondary}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', gap: space.s },
  texts: { flex: 1, gap: space.xs },
  badges: { alignItems: 'flex-end', gap: space.xs },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  tags: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', gap: space.s, overflow: 'hidden' },
});
