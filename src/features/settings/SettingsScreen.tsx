import { ScrollView, StyleSheet } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useNetBack } from '@/core/navigation/safeRouter';
import { getAppMode } from '@/core/session/connectionMode';
import { Screen, ScreenHeader, space } from '@/ui';

import { AccountSection } from './account/AccountSection';
import { AppLockSection } from './device/AppLockSection';
import { KeepAliveSection } from './device/KeepAliveSection';
import { PermissionSection } from './device/PermissionSection';
import { ClearDataBlock } from './data/ClearDataBlock';
import { SyncSection } from './data/SyncSection';
import { ToolSection } from './data/ToolSection';
import { ButtonSection } from './switches/ButtonSection';
import { PhotoSection } from './switches/PhotoSection';

/** Every switch writes its setting at the moment it is flipped. */
export function SettingsScreen() {
  const back = useNetBack('/');
  const edition = useFirstRead(getAppMode, null);
  const isNetwork = edition === 'network';
  return (
    <Screen>
      <ScreenHeader title="设置" onBack={back} />
      <ScrollView contentContainerStyle={styles.content}>
        <AccountSection isNetwork={isNetwork} />
        <PermissionSection />
        <PhotoSection isNetwork={isNetwork} />
        <SyncSection isNetwork={isNetwork} />
        <AppLockSection />
        <KeepAliveSection />
        <ButtonSection />
        <ToolSection />
        {edition === 'offline' && <ClearDataBlock />}
      </ScrollView>
    </Screen>
  );
}

const styles = StyleSheet.create({ content: { gap: space.s, padding: space.l } });
