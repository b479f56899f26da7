import { StyleSheet, View } from 'react-native';

import { storedRemark } from '@/records/base/customerFields';
import type { Customer } from '@/records/base/types';
import type { DuplicateGroup } from '@/records/duplicates/merge';
import { getCustomerBadgeColor } from '@/records/vocabulary/statusColors';
import {
  Badge,
  Button,
  colors,
  hues,
  Icon,
  type IconName,
  iconSize,
  ListCard,
  radius,
  space,
  Text,
} from '@/ui';

import {
  getCustomerAddress,
  getCustomerDisplayName,
  getCustomerPhone,
  getCustomerStatus,
  getVisitCount,
} from './mergeView';

/** Customers that share a telephone number or a name. */
export function GroupCard({
  group,
  onMerge,
}: {
  group: DuplicateGroup;
  onMerge: (group: DuplicateGroup) => void;
}) {
  const isByPhone = group.type === 'phone';
  return (
    <ListCard>
      <View style={styles.row}>
        <Icon name={isByPhone ? 'phone' : 'building'} size={iconSize.button} color={hues.primary.bright} />
        <View style={styles.grow}>
          <Text variant="small" color={colors.textMuted}>
            {isByPhone ? '相同电话' : '相同公司名'}
          </Text>
          <Text variant="emphasis" numberOfLines={2}>
            {group.key}
          </Text>
        </View>
        <Badge label={`${group.customers.length}个重复`} bg={hues.danger.tint} text={hues.danger.strong} />
      </View>
      <View style={styles.members}>
        {group.customers.map((customer) => (
          <Member key={customer.id} customer={customer} />
        ))}
      </View>
      <Button label="合并这组客户" kind="soft" icon="code-merge" onPress={() => onMerge(group)} />
    </ListCard>
  );
}

function Member({ customer }: { customer: Customer }) {
  const remark = storedRemark(customer);
  const status = getCustomerStatus(customer);
  return (
    <View style={styles.member}>
      <View style={styles.row}>
        <Text strong numberOfLines={2} style={styles.grow}>
          {getCustomerDisplayName(customer)}
        </Text>
        <Badge label={status} {...getCustomerBadgeColor(status)} />
      </View>
      <View style={styles.facts}>
        <Fact icon="phone" text={getCustomerPhone(customer)} />
        <Fact icon="location-dot" text={getCustomerAddress(customer)} />
        <Fact icon="person-walking" text={`${getVisitCount(customer)}次拜访`} />
      </View>
      {!!remark && (
        <Text variant="small" color={colors.textMuted} numberOfLines={1}>
          {`备注：${remark}`}
        </Text>
      )}
    </View>
  );
}

function Fact({ icon, text }: { icon: IconName; text: string }) {
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={12} color={colors.disabled} />
      <Text variant="small" color={colors.textSecondary} style={styles.factText}>
        {text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  grow: { flex: 1 },
  members: { gap: space.s, marginVertical: space.xs },
  member: {
    gap: space.xs,
    padding: space.m,
    borderRadius: radius.field,
    borderWidth: 1,
    borderColor: colors.border,
  },
  facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.m, rowGap: space.xs },
  fact: { flexDirection: 'row', alignItems: 'center', gap: space.xs, maxWidth: '100%' },
  factText: { flexShrink: 1 },
});
