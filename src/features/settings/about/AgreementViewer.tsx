import { Animated, ScrollView, StyleSheet, useWindowDimensions } from 'react-native';

import { colors, Overlay, Screen, ScreenHeader, space, Text } from '@/ui';
import { usePresence } from '@/ui/overlay/OverlayHost';

interface AgreementViewerProps {
  title: string;
  text: string;
  onClose: () => void;
}

/** An agreement to read, over the whole screen. */
export function AgreementViewer(props: AgreementViewerProps) {
  return (
    <Overlay onBack={props.onClose}>
      <Page {...props} />
    </Overlay>
  );
}

function Page({ title, text, onClose }: AgreementViewerProps) {
  const { opacity } = usePresence();
  const { width } = useWindowDimensions();
  const translateX = opacity.interpolate({ inputRange: [0, 1], outputRange: [width, 0] });
  return (
    <Animated.View
      role="dialog"
      aria-modal
      aria-label={title}
      style={[styles.page, { transform: [{ translateX }] }]}
    >
      <Screen backgroundColor={colors.surface}>
        <ScreenHeader title={title} onBack={onClose} />
        <ScrollView contentContainerStyle={styles.text}>
          <Text color={colors.textSecondary}>{text}</Text>
        </ScrollView>
      </Screen>
    </Animated.View>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 }, text: { padding: space.l } });
