import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import { Badge, colors, EmptyState, hues, ListCard, radius, space, Text } from '@/ui';

import { nameOf } from '../backend/records';
import { ListScreen } from '../parts/ListScreen';
import { Detail, TitleLine } from '../parts/pieces';
import { type ContactRow, contactRows, Contacts, type Directory, ownGroupName } from './Contacts';
import { PersonLine } from './PersonLine';

export function NetworkTeamContactsScreen() {
  const back = useNetBack();
  const [contacts] = useState(() => new Contacts());
  const directory = useWatched(contacts);
  useEffect(() => void contacts.load(), [contacts]);
  const isShown = !!directory.own.team_id;

  return (
    <ListScreen
      header={{ title: '团队通讯录', onBack: back }}
      before={isShown ? <Summary directory={directory} /> : undefined}
      items={isShown ? contactRows(directory) : []}
      card={(row) => <Slice row={row} />}
      joined
      after={
        isShown ? (
          <Text variant="small" color={colors.textMuted} align="center" style={styles.heading}>
            通讯录为只读视图：你只能查看成员信息，无法在此增删成员或调整分组。
          </Text>
        ) : undefined
      }
      source={contacts}
      empty={
        <EmptyState
          icon="users"
          title="你还没有加入团队"
          hint="请先在「账号管理 → 申请加入团队 / 小组」提交申请，管理员审核通过后即可查看团队成员。"
        />
      }
    />
  );
}

function Summary({ directory }: { directory: Directory }) {
  return (
    <ListCard>
      <Text>
        团队：<Text strong>{directory.own.team_name || '我的团队'}</Text>
      </Text>
      <Text>
        我的小组：<Text strong>{ownGroupName(directory)}</Text>
      </Text>
      <Detail color={colors.textMuted}>{`全团队共 ${directory.members.length} 人`}</Detail>
    </ListCard>
  );
}

function Slice({ row }: { row: ContactRow }) {
  if (row.kind === 'heading') {
    const hue = row.isOwn ? hues.success : hues.neutral;
    return (
      <View style={styles.heading}>
        <TitleLine title={row.text}>
          <Badge
            label={row.isOwn ? '可查看' : '仅可查看'}
            bg={row.isOwn ? hue.tint : colors.border}
            text={hue.strong}
          />
        </TitleLine>
      </View>
    );
  }
  return (
    <View style={[styles.slice, row.isFirst && styles.first, row.isLast && styles.last]}>
      {row.kind === 'member' ? (
        <PersonLine name={nameOf(row.member)} member={row.member} />
      ) : (
        <Text strong={row.kind === 'title'} color={colors.textSecondary}>
          {row.text}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  heading: { paddingTop: space.xl },
  slice: {
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    backgroundColor: colors.surface,
    borderColor: colors.border,
    borderLeftWidth: 1,
    borderRightWidth: 1,
  },
  first: {
    marginTop: space.m,
    paddingTop: space.m,
    borderTopWidth: 1,
    borderTopLeftRadius: radius.card,
    borderTopRightRadius: radius.card,
  },
  last: {
    paddingBottom: space.m,
    borderBottomWidth: 1,
    borderBottomLeftRadius: radius.card,
    borderBottomRightRadius: radius.card,
  },
});
