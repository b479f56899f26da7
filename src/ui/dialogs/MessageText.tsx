import { ScrollView, StyleSheet, useWindowDimensions } from 'react-native';

import { Text } from '../basics/Text';
import { colors, space } from '../basics/theme';

/** Messages of up to this many characters are centred; longer ones are easier to read left-aligned. */
const SHORT = 40;
const MAX_HEIGHT = 0.5;

/** Title and message of a dialog; a long message scrolls, so that the buttons stay in sight. */
export function MessageText({ title, message }: { title?: string; message?: string }) {
  const { height } = useWindowDimensions();
  const short = !message?.includes('\n') && (message?.length ?? 0) <= SHORT;
  return (
    <>
      {!!title && (
        <Text variant="title" align="center" role="heading">
          {title}
        </Text>
      )}
      {!!message && (
        <ScrollView
          style={[styles.scroller, { maxHeight: height * MAX_HEIGHT }]}
          contentContainerStyle={styles.text}
        >
          <Text color={title ? colors.textSecondary : colors.text} align={short ? 'center' : 'left'}>
            {message}
          </Text>
        </ScrollView>
      )}
    </>
  );
}

const styles = StyleSheet.create({
  scroller: { flexGrow: 0, flexShrink: 1 },
  text: { paddingVertical: space.xs },
});
