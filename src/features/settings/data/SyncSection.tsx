import { useState } from 'react';
import { StyleSheet } from 'react-native';

import { useFirstRead } from '@/core/lib/useFirstRead';
import { useWatched } from '@/core/lib/Watched';
import { useSafeRouter } from '@/core/navigation/safeRouter';
import { olderOfflineFlag } from '@/core/session/connectionMode';
import { getPhotoStorageMode } from '@/records/photos';
import { colors, Row, Section, space, Text } from '@/ui';

import { useEachFocus } from '../useEachFocus';
import { SyncTools } from './SyncTools';
import { WaitingDialog } from './WaitingDialog';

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
      {isNetwork && !isSignedInOffline && photoMode === 'server' && (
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
        </>
      )}
      {isNetwork && !isSignedInOffline ? (
        <>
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
      {showsDetails && (
        <WaitingDialog
          onClose={() => {
            setShowsDetails(false);
            void tools.count(() => true);
          }}
        />
      )}
    </Section>
  );
}

const styles = StyleSheet.create({
  line: { paddingVertical: space.s },
});
