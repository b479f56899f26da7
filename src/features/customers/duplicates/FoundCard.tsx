import { StyleSheet, View } from 'react-native';

import { trimmedText } from '@/records/base/fields';
import type { DupCustomer } from '@/records/duplicates/duplicateCheck';
import { getCustomerStatusColor } from '@/records/vocabulary/statusColors';
import { Badge, colors, hues, ListCard, space, Text } from '@/ui';

const SIGNED_LIST = '已签客户名单';
const AMBER = { bg: '#FEF3C7', text: hues.warning.strong };

/** Shows who owns a customer; amber for an entry of the company's list of signed customers. */
export function FoundCard({ found }: { found: DupCustomer }) {
  const isListed = found.source === 'signed_list';
  return (
    <ListCard tone={isListed ? 'warning' : undefined}>
      <View style={styles.head}>
        <Text variant="emphasis" numberOfLines={1} style={styles.title}>
          {found.shopSignName || found.companyName || '未命名'}
        </Text>
        <View style={styles.badges}>
          {isListed ? (
            <>
              <Badge label={SIGNED_LIST} {...AMBER} />
              <Badge label={found.customerStatusText || SIGNED_LIST} {...AMBER} />
            </>
          ) : (
            <>
              {found.signed === true && (
                <Badge label="已签约" bg={hues.danger.tint} text={hues.danger.strong} />
              )}
              <Badge
                label={found.customerStatus || '—'}
                {...getCustomerStatusColor(found.customerStatus ?? '')}
              />
            </>
          )}
        </View>
      </View>
      {isListed ? (
        <>
          <Text variant="small" strong color={AMBER.text}>
            {found.remarkText || '我们公司已签过这个客户，请勿重复签约'}
          </Text>
          <View style={styles.lines}>
            <InfoRow label="签约人" value={found.ownerName} />
            <InfoRow label="所属小组" value={found.groupName} />
            <InfoRow label="所属团队" value={found.teamName} />
            <InfoRow label="录入时间" value={found.createdAtText} />
          </View>
        </>
      ) : (
        <View style={styles.lines}>
          <InfoRow label="门头名称" value={found.shopSignName} />
          <InfoRow label="工商名称" value={found.companyName} />
          <InfoRow label="归属人" value={found.ownerName} />
          <InfoRow label="所属小组" value={found.groupName} />
          <InfoRow label="所属团队" value={found.teamName} />
          <InfoRow label="跟进状态" value={found.followUpStatus} />
          <InfoRow label="跟进日期" value={found.followUpDate} />
          <InfoRow label="客户地址" value={found.address} />
        </View>
      )}
    </ListCard>
  );
}

function InfoRow({ label, value }: { label: string; value?: string | null }) {
  return (
    <View style={styles.line}>
      <Text variant="small" color={colors.textMuted} style={styles.label}>
        {label}
      </Text>
      <Text variant="small" numberOfLines={2} style={styles.value}>
        {trimmedText(value) || '—'}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  // Where the whole name and the badges do not fit side by side, the badges go below.
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.s },
  title: { flexGrow: 1, flexShrink: 1 },
  badges: { flexDirection: 'row', gap: space.xs },
  lines: {
    gap: space.xs,
    marginTop: space.xs,
    paddingTop: space.s,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
  line: { flexDirection: 'row', gap: space.s },
  label: { minWidth: 60 },
  value: { flex: 1 },
});
