import { useState } from 'react';
import { FlatList, StyleSheet, useWindowDimensions, View } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { olderOfflineFlag } from '@/core/session/connectionMode';
import { getPhotoStorageMode } from '@/records/photos';
import { Badge, CardDialog, colors, EmptyState, hues, Loading, Row, Section, space, Text } from '@/ui';

import { useEachFocus } from '../useEachFocus';
import { type PendingItem, pendingItems, SyncTools } from './SyncTools';

export function SyncSection({ isNetwork }: { isNetwork: boolean }) {
  const router = useSafeRouter();
  const isSignedInOffline = useFirstRead(olderOfflineFlag.read, '') === 'true';
  const photoMode = useFirstRead(getPhotoStorageMode, 'server');
  const [tools] = useState(() => new SyncTools());
  const { pending, isUploading, isSyncing } = useWatched(tools);
  const [showsDetails, setShowsDetails] = useState(false);
  useEachFocus((isStill) => tools.count(isStill));

  return (
    <Section title="网络同步" icon="rotate" collapsible>
      {isNetwork && !isSignedInOffline && photoMode === 'server' ? (
        <>
          <Row
            label={isUploading ? '正在补传…' : '补传未上传的照片'}
            hint="把此前只存在本机的照片补传到服务器"
            disabled={isUploading}
            onPress={tools.uploadPhotos}
          />
          <Row
            label="查看待上传照片"
            hint="按用户 / 单条逐张补传未上传的照片"
            onPress={() => router.push('/photo-pending')}
          />
          <Row
            label={isSyncing ? '正在同步…' : `同步未上传的客户数据${pending > 0 ? `（${pending}）` : ''}`}
            hint={
              pending > 0
                ? `还有 ${pending} 条断网时录入的客户/线索待上传，点此立即同步`
                : '断网时录入的客户与线索会自动排队，联网后自动补传'
            }
            disabled={isSyncing}
            onPress={tools.sendPending}
          />
          <Row
            label="查看待同步明细"
            hint="查看断网时排队、尚未补传的客户与线索清单"
            onPress={() => setShowsDetails(true)}
          />
        </>
      ) : (
        <Text color={colors.textMuted} style={styles.line}>
          管理员已关闭，不用同步
        </Text>
      )}
      {showsDetails && <PendingDialog onClose={() => setShowsDetails(false)} />}
    </Section>
  );
}

/** In parts of the window's height: with title and button the dialog stays below 70 %. */
const LIST_HEIGHT = 0.45;

function PendingDialog({ onClose }: { onClose: () => void }) {
  const items = useFirstRead(pendingItems, null);
  const { height } = useWindowDimensions();
  return (
    <CardDialog
      title="待同步明细"
      onClose={onClose}
      buttons={[{ label: '关闭', onPress: onClose }]}
      ownScroll
    >
      {items ? (
        <FlatList
          data={items}
          renderItem={({ item }) => <PendingRow {...item} />}
          ListEmptyComponent={<EmptyState title="当前没有待同步的客户或线索" />}
          style={{ maxHeight: height * LIST_HEIGHT }}
        />
      ) : (
        <Loading size="small" />
      )}
    </CardDialog>
  );
}

function PendingRow({ kind, name }: PendingItem) {
  const hue = kind === '客户' ? hues.primary : hues.purple;
  return (
    <View style={[styles.line, styles.item]}>
      <Badge label={kind} bg={hue.tint} text={hue.strong} />
      <Text numberOfLines={1} style={styles.name}>
        {name}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { paddingVertical: space.s },
  item: { flexDirection: 'row', alignItems: 'center', gap: space.s, paddingHorizontal: space.l },
  name: { flex: 1 },
});
