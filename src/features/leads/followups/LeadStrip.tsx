import { StyleSheet, View } from 'react-native';

import { useSafeSearchParams } from '@/core/navigation/safeRouter';
import { firstText } from '@/records/base/fields';
import { Avatar, colors, ListCard, space, Text } from '@/ui';

/** Returns the lead's data from the route; empty texts for what is missing there. */
export function useFollowupRoute() {
  const params = useSafeSearchParams();
  const text = (...names: string[]) => firstText(params, ...names);
  return {
    leadId: text('customerId', 'id'),
    name: text('customerName', 'name'),
    phone: text('customerPhone', 'phone'),
    editId: text('editId'),
  };
}

export type FollowupRoute = ReturnType<typeof useFollowupRoute>;

/** Card with the lead whose follow-ups are shown. */
export function LeadStrip({ name, detail }: { name: string; detail: string }) {
  return (
    <ListCard>
      <View style={styles.row}>
        <Avatar name={name} />
        <View style={styles.grow}>
          <Text variant="emphasis" numberOfLines={1}>
            {name || '未知客户'}
          </Text>
          {!!detail && (
            <Text variant="small" color={colors.textMuted} numberOfLines={1}>
              {detail}
            </Text>
          )}
        </View>
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m, marginVertical: -space.xs },
  grow: { flex: 1 },
});
