import { useState, type ComponentType } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Fab, FAB_CLEARANCE, RefreshControl, SaveBar, Screen, ScreenHeader, Segmented, space } from '@/ui';
import { ControlSamples } from './ControlSamples';
import { FieldSamples } from './FieldSamples';
import { ListSamples } from './ListSamples';
import { MessageSamples } from './MessageSamples';
import { PickerSamples } from './PickerSamples';
import { TokenSamples } from './TokenSamples';
import { ViewerSamples } from './ViewerSamples';

const pages = {
  基础: TokenSamples,
  按钮: ControlSamples,
  表单: FieldSamples,
  选择: PickerSamples,
  列表: ListSamples,
  弹窗: MessageSamples,
  图片: ViewerSamples,
};

type GalleryProps = {
  onBack?: () => void;
  /** Additional pages, for components outside of `ui`. */
  more?: Record<string, ComponentType>;
};

/** Shows every component in all its states, as a reference for developers. */
export function Gallery({ onBack, more }: GalleryProps) {
  const all: Record<string, ComponentType> = { ...pages, ...more };
  const [page, setPage] = useState('基础');
  const [refreshing, setRefreshing] = useState(false);
  const Samples = all[page] ?? TokenSamples;
  const options = Object.keys(all).map((value) => ({ value, label: value }));
  const refresh = () => {
    setRefreshing(true);
    setTimeout(() => setRefreshing(false), 1000);
  };
  return (
    <Screen>
      <ScreenHeader title="组件" subtitle="开发版本" onBack={onBack} />
      <Segmented look="underline" options={options} value={page} onChange={setPage} />
      <ScrollView
        key={page}
        contentContainerStyle={styles.content}
        refreshControl={<RefreshControl refreshing={refreshing} onRefresh={refresh} />}
      >
        <View style={styles.samples}>
          <Samples />
        </View>
      </ScrollView>
      {page === '表单' && <SaveBar buttons={[{ label: '暂存' }, { label: '保存' }]} />}
      {page === '列表' && (
        <>
          <Fab icon="plus" label="新建" onPress={() => {}} />
          <Fab icon="camera" label="拍照" tone="success" place={1} onPress={() => {}} />
        </>
      )}
    </Screen>
  );
}

const styles = StyleSheet.create({
  content: { padding: space.l, paddingBottom: FAB_CLEARANCE },
  samples: { gap: space.m },
});
