import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { type AppMode, getAppModeOr } from '@/core/session/connectionMode';
import { Gradient } from '@/platform/gradient';
import { systemAlert } from '@/platform/systemAlert';
import { Icon } from '@/ui/basics/Icon';
import { Text } from '@/ui/basics/Text';
import { colors, fixed, radius, space } from '@/ui/basics/theme';
import { Touchable } from '@/ui/basics/Touchable';
import { showToast } from '@/ui/feedback/toast';

import { AGREEMENTS } from './agreements';
import { AgreementText } from './AgreementText';
import { routeBySignIn } from './startRoute';
import { useAgreementGate } from './useAgreementGate';

const READER_HEIGHT = 360;

/** Consent to the active edition's agreement, asked before its first sign-in. */
export function StartupAgreementScreen() {
  const [mode, setMode] = useState<AppMode | null>(null);
  useEffect(() => void getAppModeOr('network').then(setMode), []);

  return (
    <Gradient colors={fixed.agreement} style={styles.page}>
      <StatusBar barStyle="light-content" translucent backgroundColor="transparent" />
      {mode ? <Reader mode={mode} /> : <ActivityIndicator size="large" color={colors.onStrong} />}
    </Gradient>
  );
}

function Reader({ mode }: { mode: AppMode }) {
  const { title, subtitle, text, flag } = AGREEMENTS[mode];
  const { mayAgree, agreeLabel, reader } = useAgreementGate();
  const router = useSafeRouter();
  const { top, bottom } = useSafeAreaInsets();

  const handleDisagree = () =>
    systemAlert(
      '需要同意后才能使用',
      '《用户协议与隐私政策》是使用本应用的前提。若不同意，请直接退出应用。',
      [{ text: '我知道了' }],
    );

  const goLogin = async () => router.replace(await routeBySignIn(mode));

  const handleAgree = async () => {
    try {
      await flag.write('true');
    } catch {
      showToast({ kind: 'error', title: '保存失败，请重试' });
      return;
    }
    await goLogin();
  };

  return (
    <View style={[styles.content, { paddingTop: top + space.s, paddingBottom: bottom }]}>
      <Text variant="figureLarge" color={colors.onStrong}>
        Kelvane
      </Text>
      <Text color={colors.onStrong}>{subtitle}</Text>
      <View style={styles.card}>
        <Text variant="title" align="center">
          {title}
        </Text>
        <ScrollView style={styles.reader} {...reader}>
          <AgreementText text={text} />
        </ScrollView>
        <View style={styles.buttons}>
          <Touchable onPress={handleDisagree} style={[styles.button, styles.disagree]}>
            <Text variant="emphasis" color={colors.textSecondary}>
              不同意
            </Text>
          </Touchable>
          <Touchable
            onPress={handleAgree}
            disabled={!mayAgree}
            style={[styles.button, styles.agree, !mayAgree && styles.agreeDisabled]}
          >
            <Text
              variant="emphasis"
              color={mayAgree ? colors.onStrong : fixed.agreement[2]}
              align="center"
              textBreakStrategy="balanced"
            >
              {agreeLabel}
            </Text>
          </Touchable>
        </View>
      </View>
      <View style={styles.foot}>
        <Icon name="shield-halved" color={colors.onStrong} />
        <Text variant="small" color={colors.onStrong}>
          {' 同意后可进入登录页'}
        </Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: space.l },
  content: { flexShrink: 1, width: '100%', maxWidth: 480, alignItems: 'center', gap: space.s },
  card: {
    flexShrink: 1,
    width: '100%',
    marginVertical: space.l,
    padding: space.l,
    gap: space.l,
    borderRadius: radius.sheet,
    backgroundColor: colors.surface,
    opacity: 0.98,
  },
  reader: { maxHeight: READER_HEIGHT },
  buttons: { flexDirection: 'row', gap: space.m },
  button: { height: 48, borderRadius: radius.field, alignItems: 'center', justifyContent: 'center' },
  disagree: { flex: 2, backgroundColor: colors.page },
  agree: { flex: 3, backgroundColor: fixed.agreement[0] },
  agreeDisabled: { backgroundColor: fixed.agreementOff },
  foot: { flexDirection: 'row', alignItems: 'center' },
});
