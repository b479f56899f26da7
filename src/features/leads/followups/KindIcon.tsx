import { StyleSheet, View } from 'react-native';

import { type ColorPair, Icon, type IconName, radius } from '@/ui';

const SIZE = 36;

export function KindIcon({ icon, bg, text }: ColorPair & { icon: IconName }) {
  return (
    <View style={[styles.round, { backgroundColor: bg }]}>
      <Icon name={icon} color={text} />
    </View>
  );
}

const styles = StyleSheet.create({
  round: {
    width: SIZE,
    height: SIZE,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
