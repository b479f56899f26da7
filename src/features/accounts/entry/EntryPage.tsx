import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { CONTACT_ADDRESS, DEVELOPER_NAME } from '@/config';
import { compareVersionNames, getLocalVersionName, resolveApkUrl } from '@/core/update/appUpdate';
import { copyText } from '@/platform/clipboard';
import { openLink } from '@/platform/linking';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, hues, MIN_TOUCH_SIZE, radius, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { useAlert } from '@/ui/dialogs/AlertProvider';
import { Screen } from '@/ui/frame/Screen';

import { EntryCard, entryColumn } from './EntryCard';
import { type NewerVersion, useNewerVersion } from './useNewerVersion';

interface EntryPageProps {
  /** Describes the edition. */
  hint: string;
  /** Content of the card. */
  children: ReactNode;
  /** Text links below the card. */
  links: ReactNode;
}

/** Layout of both editions' sign-in screens. */
export function EntryPage({ hint, children, links }: EntryPageProps) {
  const newer = useNewerVersion();
  return (
    <Screen style={entryColumn}>
      <View style={styles.header}>
        <Text variant="figureLarge" role="heading">
          Kelvane
        </Text>
        <Text variant="field" color={colors.textSecondary}>
          客户管理系统
        </Text>
        <Text variant="small" color={colors.textMuted}>
          {hint}
        </Text>
      </View>
      <UpdateTip newer={newer} />
      <EntryCard>{children}</EntryCard>
      <View>{links}</View>
      <Footer newer={newer} />
    </Screen>
  );
}

function UpdateTip({ newer: { tip, link } }: { newer: NewerVersion }) {
  if (!tip) return null;
  const open = async () => {
    const address = resolveApkUrl(link);
    if (address) await openLink(address).catch(() => undefined);
  };
  return (
    <Touchable onPress={open} style={styles.tip}>
      <View>
        <Text style={styles.undrawn}>🔄 </Text>
        <Icon name="rotate" color={hues.primary.bright} />
      </View>
      <Text variant="small" color={hues.primary.strong} numberOfLines={2} style={styles.tipText}>
        {tip}
      </Text>
      {!!link && (
        <Text variant="small" strong color={hues.primary.strong}>
          去下载 ›
        </Text>
      )}
    </Touchable>
  );
}

function Footer({ newer: { latest } }: { newer: NewerVersion }) {
  const alert = useAlert();
  const local = getLocalVersionName();
  const isOld = latest !== '' && compareVersionNames(latest, local) > 0;
  const copyAddress = async () => {
    try {
      await copyText(CONTACT_ADDRESS);
      void alert.showInfo('已复制', '联系邮箱已复制到剪贴板');
    } catch (error) {
      console.error('复制失败:', error);
    }
  };
  return (
    <View style={styles.footer}>
      <Text variant="caption" color={colors.textMuted}>
        开发者：{DEVELOPER_NAME}
      </Text>
      <Touchable onPress={copyAddress} hitSlop={{ top: 4, bottom: 4 }} style={styles.address}>
        <Text variant="caption" color={colors.textMuted}>
          邮箱：{CONTACT_ADDRESS}
        </Text>
      </Touchable>
      <Text variant="caption" color={colors.textMuted}>
        版本 {local}
        {isOld && `（发现新版本 ${latest}）`}
      </Text>
    </View>
  );
}

/** A text link below the card. */
export function EntryLink({
  label,
  lead,
  onPress,
}: {
  label: string;
  lead?: string;
  onPress: () => unknown;
}) {
  return (
    <Touchable onPress={onPress} style={styles.link}>
      <Text color={hues.primary.strong}>
        {!!lead && <Text color={colors.textSecondary}>{lead}</Text>}
        {label}
      </Text>
    </Touchable>
  );
}

/** A note at the end of the card. */
export function EntryHint({ children }: { children: string }) {
  return (
    <Text variant="small" color={colors.textMuted} align="center">
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  header: { alignItems: 'center', gap: space.xs, paddingTop: space.xxl, paddingBottom: space.s },
  tip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.l,
    paddingVertical: space.s,
    borderRadius: radius.card,
    backgroundColor: hues.primary.tint,
  },
  tipText: { flex: 1 },
  /** The emoji is kept as invisible text behind the icon, since not every device can display it. */
  undrawn: { position: 'absolute', opacity: 0 },
  link: {
    alignSelf: 'center',
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.l,
    justifyContent: 'center',
  },
  footer: { marginTop: 'auto', alignItems: 'center' },
  address: { minHeight: 36, paddingHorizontal: space.l, justifyContent: 'center' },
});
