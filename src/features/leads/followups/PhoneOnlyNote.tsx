import { StyleSheet } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { getAppMode } from '@/core/session/connectionMode';
import { colors, space, Text } from '@/ui';

/** Shown in the network edition above lists that contain only this phone's follow-ups. */
export function PhoneOnlyNote() {
  return useFirstRead(getAppMode, null) === 'network' ? (
    <Text variant="small" color={colors.textMuted} align="center" style={styles.note}>
      仅含本机记录，全部跟进见线索详情
    </Text>
  ) : null;
}

const styles = StyleSheet.create({ note: { paddingHorizontal: space.l, paddingBottom: space.s } });
