import { StyleSheet, View } from 'react-native';

import { isAdministrator } from '@/core/session/roles';
import { Avatar, Badge, Button, colors, hues, ListCard, Picture, space, Text } from '@/ui';

import { type Identity, membershipLine } from './profileRecord';

interface UserCardProps extends Identity {
  showsMembership: boolean;
  onSetName: () => void;
  onEdit: () => void;
}

const AVATAR = 56;

export function UserCard({ record, needsName, showsMembership, onSetName, onEdit }: UserCardProps) {
  const name = record?.real_name || record?.nickname;
  const isAdmin = isAdministrator(record?.role);
  const membership = record && showsMembership ? membershipLine(record) : '';
  return (
    <ListCard>
      <View style={styles.card}>
        <View role="img" aria-label="头像">
          {record?.avatar_url ? (
            <Picture uri={record.avatar_url} style={styles.picture} />
          ) : (
            <Avatar name={name} size={AVATAR} bg={hues.primary.strong} text={colors.onStrong} />
          )}
        </View>
        <View style={styles.texts}>
          <View style={styles.nameLine}>
            <Text variant="title" numberOfLines={2} style={styles.name}>
              {name || '未登录'}
            </Text>
            {needsName && <Button label="设置用户名" kind="soft" small onPress={onSetName} />}
            {isAdmin && (
              <View>
                <Badge label="管理员" bg={hues.primary.tint} text={hues.primary.strong} />
              </View>
            )}
          </View>
          {!!membership && (
            <Text variant="small" color={colors.textMuted}>
              {membership}
            </Text>
          )}
        </View>
        {isAdmin && <Button label="编辑" kind="soft" small onPress={onEdit} />}
      </View>
    </ListCard>
  );
}

const styles = StyleSheet.create({
  card: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  picture: { width: AVATAR, height: AVATAR, borderRadius: AVATAR / 2 },
  texts: { flex: 1, gap: space.xs },
  nameLine: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: space.s },
  name: { flexShrink: 1 },
});
