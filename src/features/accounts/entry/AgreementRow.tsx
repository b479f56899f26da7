import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { CheckMark } from '@/ui/lists/ListCard';

interface AgreementRowProps {
  /** The agreement's title without the surrounding 《》. */
  title: string;
  isTicked: boolean;
  onTick: () => void;
  onOpen: () => void;
}

/** "I have read and agree to …". The agreement opens from its name. */
export function AgreementRow({ title, isTicked, onTick, onOpen }: AgreementRowProps) {
  return (
    <View style={styles.row}>
      <Touchable role="checkbox" aria-checked={isTicked} repeat onPress={onTick} style={styles.part}>
        <CheckMark checked={isTicked} square size={20} />
        <Text variant="small" color={colors.textSecondary} style={styles.text}>
          我已阅读并同意
        </Text>
      </Touchable>
      <Touchable role="link" onPress={onOpen} style={[styles.part, styles.link]}>
        <Text variant="small" color={hues.primary.strong}>
          《{title}》
        </Text>
      </Touchable>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  part: { flexDirection: 'row', alignItems: 'center', minHeight: MIN_TOUCH_SIZE },
  text: { paddingLeft: space.s },
  link: { flexShrink: 1 },
});
