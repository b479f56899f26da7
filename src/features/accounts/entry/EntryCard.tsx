import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { colors, radius, space } from '@/ui/basics/theme';

/** The white card with the fields of an account screen. */
export function EntryCard({ children }: { children: ReactNode }) {
  return <View style={styles.card}>{children}</View>;
}

/** Style of the column that contains heading and card. */
export const { column: entryColumn } = StyleSheet.create({
  column: { width: '100%', maxWidth: 480, alignSelf: 'center', padding: space.l, gap: space.l },
});

const styles = StyleSheet.create({
  card: {
    padding: space.l,
    gap: space.m,
    borderWidth: 1,
    borderColor: colors.border,
    borderRadius: radius.sheet,
    backgroundColor: colors.surface,
  },
});
