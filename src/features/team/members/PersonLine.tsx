import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { Avatar, colors, space, Text } from '@/ui';

import { memberLine, type TeamMember } from '../backend/records';
import { Detail } from '../parts/pieces';

/** A member with phone number and role; the children stand at the right. */
export function PersonLine({
  name,
  member,
  children,
}: {
  name: string;
  member: TeamMember;
  children?: ReactNode;
}) {
  return (
    <View style={styles.line}>
      <Avatar name={name} />
      <View style={styles.texts}>
        <Text strong numberOfLines={1}>
          {name}
        </Text>
        <Detail color={colors.textMuted} lines={1}>
          {memberLine(member)}
        </Detail>
      </View>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  texts: { flex: 1 },
});
