import { ScrollView, StyleSheet } from 'react-native';

import { colors, PageSheet, Screen, ScreenHeader, space, Text } from '@/ui';

interface AgreementViewerProps {
  title: string;
  text: string;
  onClose: () => void;
}

/** Shows an agreement on the whole screen. */
export function AgreementViewer({ title, text, onClose }: AgreementViewerProps) {
  return (
    <PageSheet label={title} onClose={onClose}>
      <Screen backgroundColor={colors.surface}>
        <ScreenHeader title={title} onBack={onClose} />
        <ScrollView contentContainerStyle={styles.text}>
          <Text color={colors.textSecondary}>{text}</Text>
        </ScrollView>
      </Screen>
    </PageSheet>
  );
}

const styles = StyleSheet.create({ text: { padding: space.l } });
