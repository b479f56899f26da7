import { StyleSheet, View } from 'react-native';

import { Text } from '@/ui/basics/Text';
import { colors, space } from '@/ui/basics/theme';

/** Matches the agreement's title ("《…》") and section headings ("一、…"). */
const HEADING = /^(《.*》$|[一二三四五六七八九十]+、)/;

/** Shows an agreement with its headings and paragraphs. */
export function AgreementText({ text }: { text: string }) {
  return (
    <View style={styles.paragraphs}>
      {text.split('\n\n').map((paragraph, index) =>
        HEADING.test(paragraph) ? (
          <Text key={index} variant="emphasis" style={index > 0 && styles.heading}>
            {paragraph}
          </Text>
        ) : (
          <Text key={index} color={colors.textSecondary}>
            {paragraph}
          </Text>
        ),
      )}
    </View>
  );
}

const styles = StyleSheet.create({ paragraphs: { gap: space.m }, heading: { marginTop: space.s } });
