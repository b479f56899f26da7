import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import type { Coordinates } from '@/core/location/gcj02';
import { Button, colors, hues, Loading, Overlay, Screen, space, Text, useBarStyle } from '@/ui';

import { MapContent, type MapContentHandle } from './MapContent';
import type { PickedLocation } from './pickedLocation';
import { PlacePicking } from './PlacePicking';

interface MapPickerProps {
  /** Where the map opens; null for the user's position. */
  start: Coordinates | null;
  /** Called before `onClose`, unless the user cancels. */
  onPick: (location: PickedLocation) => void;
  onClose: () => void;
}

/** Full-screen map for choosing a customer's position, open while it is mounted. */
export function MapPicker({ start, onPick, onClose }: MapPickerProps) {
  const [picking] = useState(() => new PlacePicking());
  const { centre } = useWatched(picking);
  const map = useRef<MapContentHandle>(null);
  const isOpen = useRef(false);

  const open = useEffectEvent(() => picking.open(start));
  useEffect(() => {
    isOpen.current = true;
    void open();
    return () => void (isOpen.current = false);
  }, []);

  const confirm = async () => {
    const place = await picking.outcome(map.current?.getLocation());
    if (!isOpen.current) return;
    if (place) onPick(place);
    onClose();
  };

  return (
    <Overlay onBack={onClose}>
      <Screen still>
        <Header onCancel={onClose} onConfirm={confirm} />
        {centre ? (
          <MapContent
            ref={map}
            initialLat={centre.latitude}
            initialLng={centre.longitude}
            onLocationSelected={(location) => picking.select(location)}
          />
        ) : (
          <Loading text="地图加载中..." />
        )}
        <Panel picking={picking} onUse={confirm} />
      </Screen>
    </Overlay>
  );
}

function Header({ onCancel, onConfirm }: { onCancel: () => void; onConfirm: () => Promise<void> }) {
  return (
    <View style={[styles.header, useBarStyle('top', space.xs)]}>
      <Button label="取消" kind="text" tone="neutral" onPress={onCancel} />
      <Text variant="title" role="heading">
        选择位置
      </Text>
      <Button label="确定" kind="text" onPress={onConfirm} />
    </View>
  );
}

function Panel({ picking, onUse }: { picking: PlacePicking; onUse: () => Promise<void> }) {
  const { isLocating, currentText, selected } = useWatched(picking);
  const address = selected?.address ?? '';
  return (
    <View style={[styles.panel, useBarStyle('bottom', space.m)]}>
      <View style={styles.current}>
        {isLocating && (
          <View style={styles.locating}>
            <ActivityIndicator size="small" color={hues.primary.bright} />
            <Text color={colors.textMuted}>正在获取当前位置...</Text>
          </View>
        )}
        {currentText !== '' && (
          <>
            <Place label="当前位置" text={currentText} />
            <Button label="使用地图选中的位置" kind="soft" small disabled={!address} onPress={onUse} />
          </>
        )}
      </View>
      <View style={styles.selected}>
        {address === '' ? (
          <Text color={colors.textMuted}>拖动地图或点击地图任意位置选择地址</Text>
        ) : (
          <Place label="已选择位置" text={address} />
        )}
      </View>
    </View>
  );
}

function Place({ label, text }: { label: string; text: string }) {
  return (
    <View style={styles.place}>
      <Text variant="small" color={colors.textMuted} style={styles.label}>
        {label}
      </Text>
      <Text numberOfLines={2} style={styles.grow}>
        {text}
      </Text>
    </View>
  );
}

/** Each part of the panel has a fixed minimum height: if it grew, the map would move under the pin. */
const TWO_LINES = 44;
const WITH_BUTTON = TWO_LINES + 40;

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: space.s,
    backgroundColor: colors.surface,
    borderBottomWidth: 1,
    borderBottomColor: colors.border,
  },
  panel: { gap: space.s, paddingHorizontal: space.l, paddingTop: space.s, backgroundColor: colors.surface },
  current: { minHeight: WITH_BUTTON, justifyContent: 'space-around' },
  selected: { minHeight: TWO_LINES, justifyContent: 'center' },
  locating: { flexDirection: 'row', justifyContent: 'center', gap: space.s },
  place: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  label: { minWidth: 68 },
  grow: { flex: 1 },
});
