import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { colors, space, Text } from '@/ui';

import type { Group, Team } from '../backend/records';

/** Elements side by side. `apart` moves them to both ends. */
export const Line = ({ children, wrap, apart }: { children: ReactNode; wrap?: boolean; apart?: boolean }) => (
  <View style={[styles.line, wrap && styles.wrap, apart && styles.apart]}>{children}</View>
);

/** Elements one below the other. */
export const Stack = ({ children }: { children: ReactNode }) => <View style={styles.stack}>{children}</View>;

/** The white strip beneath a header, for search and filters. */
export const TopBar = ({ children }: { children: ReactNode }) => <View style={styles.bar}>{children}</View>;

/** The first line of a card: its name, and a badge or figure at the right. */
export function TitleLine({
  title,
  lines = 2,
  children,
}: {
  title: string;
  lines?: number;
  children?: ReactNode;
}) {
  return (
    <Line>
      <Text variant="emphasis" numberOfLines={lines} style={styles.grow}>
        {title}
      </Text>
      {children}
    </Line>
  );
}

interface DetailProps {
  children: string;
  color?: string;
  lines?: number;
  grow?: boolean;
}

/** A further line of a card. */
export const Detail = ({ children, color = colors.textSecondary, lines, grow }: DetailProps) => (
  <Text variant="small" color={color} numberOfLines={lines} style={grow && styles.grow}>
    {children}
  </Text>
);

/** Name, number of members and description of a group, as shown on cards. */
export function GroupSummary({ group, children }: { group: Group; children?: ReactNode }) {
  return (
    <View style={styles.summary}>
      <TitleLine title={group.name}>
        <Detail>{`${group.memberCount} 人`}</Detail>
      </TitleLine>
      <Detail lines={2}>{group.description || '暂无描述'}</Detail>
      {children}
    </View>
  );
}

export const TeamSummary = ({ team }: { team: Team }) => (
  <GroupSummary group={team}>
    <Detail color={colors.textMuted} lines={1}>{`负责人：${team.ownerName || '-'}`}</Detail>
  </GroupSummary>
);

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  wrap: { flexWrap: 'wrap' },
  apart: { justifyContent: 'space-between' },
  stack: { gap: space.m },
  grow: { flex: 1 },
  summary: { flexGrow: 1, flexShrink: 1, gap: space.xs },
  bar: {
    gap: space.xs,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    backgroundColor: colors.surface,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
});
