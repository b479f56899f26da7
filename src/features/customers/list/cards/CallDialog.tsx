import { StyleSheet, View } from 'react-native';

import { makePhoneCall } from '@/core/navigation/phoneCall';
import { CardDialog, colors, copyWithToast, hues, Icon, iconSize, space, Text } from '@/ui';

export interface CallTarget {
  phone: string;
  name: string;
}

/** Asks before the phone's dialler opens. */
export function CallDialog({ phone, name, onClose }: CallTarget & { onClose: () => void }) {
  const act = (work: (number: string) => Promise<void>) => {
    onClose();
    // Fails on a device without a dialler.
    void work(phone).catch(() => undefined);
  };
  return (
    <CardDialog
      title="拨打电话"
      onClose={onClose}
      maxWidth={340}
      buttons={[
        { label: '复制号码', disabled: !phone, onPress: () => act(copyWithToast) },
        { label: '立即拨打', icon: 'phone', disabled: !phone, onPress: () => act(makePhoneCall) },
      ]}
    >
      <View style={styles.content}>
        <View style={styles.mark}>
          <Icon name="phone" size={iconSize.tab} color={hues.primary.strong} />
        </View>
        {!!name && (
          <Text color={colors.textSecondary} align="center" numberOfLines={2}>
            {name}
          </Text>
        )}
        <Text variant="figure" align="center">
          {phone || '无电话'}
        </Text>
      </View>
    </CardDialog>
  );
}

const MARK = 56;

const styles = StyleSheet.create({
  content: { alignItems: 'center', gap: space.s, paddingBottom: space.s },
  mark: {
    width: MARK,
    height: MARK,
    borderRadius: MARK / 2,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: hues.primary.tint,
  },
});
