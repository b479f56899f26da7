import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import type { Coordinates } from '@/core/location/gcj02';
import { KeyboardAwareScrollView } from '@/platform/keyboard';
import { Button, colors, Section, space, Text, TextField } from '@/ui';

import { FallbackForm } from './FallbackForm';
import type { PickedLocation } from './pickedLocation';

interface MapCrashFallbackProps {
  start: Coordinates;
  onReport: (location: PickedLocation) => void;
}

/** Replaces the picker's map if the web view can't run. */
export function MapCrashFallback({ start, onReport }: MapCrashFallbackProps) {
  const [form] = useState(() => new FallbackForm(start, onReport));
  const { latitude, longitude, search, result } = useWatched(form);
  const [isSearching, setSearching] = useState(false);
  const find = () => {
    if (isSearching) return;
    setSearching(true);
    void form.search().then(() => setSearching(false));
  };
  return (
    <KeyboardAwareScrollView contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
      {result !== '' && (
        <Section title="已选择位置" icon="location-dot">
          <Text role="status">{result}</Text>
          {latitude !== '' && longitude !== '' && (
            <Text variant="small" color={colors.textMuted}>{`坐标: ${latitude}, ${longitude}`}</Text>
          )}
        </Section>
      )}
      <Section title="搜索地点" icon="magnifying-glass">
        <View style={[styles.controls, styles.row]}>
          <TextField
            value={search}
            onChangeText={(text) => form.type({ search: text })}
            onSubmitEditing={find}
            returnKeyType="search"
            placeholder="输入地点名称搜索..."
            wrapperStyle={styles.grow}
          />
          <Button label="搜索" kind="soft" busy={isSearching} onPress={find} />
        </View>
      </Section>
      <Section title="获取当前位置" icon="location-crosshairs">
        <View style={styles.controls}>
          <Button label="获取当前位置" kind="soft" tone="success" onPress={() => form.locate()} />
        </View>
      </Section>
      <Section title="手动输入坐标" icon="pen">
        <View style={styles.controls}>
          <TextField
            value={latitude}
            onChangeText={(text) => form.type({ latitude: text })}
            keypad="decimal"
            placeholder="纬度 (如 39.4704)"
          />
          <TextField
            value={longitude}
            onChangeText={(text) => form.type({ longitude: text })}
            keypad="decimal"
            placeholder="经度 (如 75.9891)"
          />
          <Button label="确认坐标并获取地址" kind="soft" onPress={() => void form.confirm()} />
        </View>
      </Section>
    </KeyboardAwareScrollView>
  );
}

const styles = StyleSheet.create({
  page: { gap: space.m, padding: space.l },
  controls: { gap: space.s, paddingBottom: space.s },
  row: { flexDirection: 'row' },
  grow: { flex: 1 },
});
