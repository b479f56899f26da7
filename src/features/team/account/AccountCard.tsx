import { StyleSheet, View } from 'react-native';

import { copyText } from '@/platform/clipboard';
import {
  colors,
  hues,
  Icon,
  iconSize,
  ListCard,
  MIN_TOUCH_SIZE,
  showToast,
  space,
  Text,
  Touchable,
} from '@/ui';

import { Detail, Line } from '../parts/pieces';
import { accountFacts, accountName, type UserMe } from './Account';

const copyId = (id: string) =>
  copyText(id).then(
    () => showToast({ kind: 'success', title: '已复制用户 ID', text: '导入分配名单时可直接粘贴' }),
    () => showToast({ kind: 'error', title: '复制失败' }),
  );

export function AccountCard({ user }: { user: UserMe | null }) {
  const id = String(user?.id ?? '');
  return (
    <ListCard>
      <Line>
        <Icon name="circle-user" size={iconSize.tab} color={hues.primary.bright} />
        <Text variant="title" numberOfLines={2} style={styles.name}>
          {accountName(user)}
        </Text>
      </Line>
      <View style={styles.grid}>
        {accountFacts(user ?? {}).map(([label, value]) => (
          <View key={label} style={styles.fact}>
            <Detail color={colors.textMuted}>{label}</Detail>
            <Text>{value}</Text>
          </View>
        ))}
      </View>
      <Touchable aria-label="复制用户 ID" disabled={!id} onPress={() => copyId(id)} style={styles.id}>
        <Detail grow lines={1}>{`用户 ID：${id || '-'}`}</Detail>
        <Text color={hues.primary.strong}>复制</Text>
      </Touchable>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  name: { flex: 1 },
  grid: { flexDirection: 'row', flexWrap: 'wrap', rowGap: space.s },
  fact: { width: '50%', paddingRight: space.s },
  id: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: MIN_TOUCH_SIZE,
    marginBottom: -space.m,
    borderTopWidth: 1,
    borderTopColor: colors.border,
  },
});
