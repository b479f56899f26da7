import { memo, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { momentText } from '@/core/lib/dateText';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnFocus } from '@/core/navigation/focus';
import { timeOf } from '@/records/base/times';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { captureTime, photoDisplayUri, type PhotoRecord, resolvePhotoUri } from '@/records/photos';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Banner,
  Button,
  colors,
  dim,
  EmptyState,
  hues,
  List,
  ListCard,
  Loading,
  PlainViewer,
  radius,
  Screen,
  ScreenHeader,
  SelectionBar,
  space,
  StatTile,
  Text,
  useAlert,
} from '@/ui';

import { Thumbnail } from '../Thumbnail';
import { TickBox } from '../TickBox';
import { PendingPhotos } from './PendingPhotos';

const TIP =
  '这些照片只存在本机，换手机或重装 App 会丢失。建议在「数据备份和迁移 → 仅导出照片」中导出，或点击补传。';
const TIP_WITHOUT_UPLOAD =
  '后台已关闭「拍照记录」照片上传，暂不能补传到云端。照片仍保存在本机，可在「数据备份和迁移 → 仅导出照片」中导出备份。';

const fmtTime = (value: string): string => momentText(timeOf(value)) || value || '-';

/** Shows photos that aren't on the backend yet, to be uploaded or deleted. */
export function PhotoPendingScreen() {
  const alert = useAlert();
  const goBack = useBackOrCustomerList();
  const [photos] = useState(() => new PendingPhotos(alert));
  const { records, isLoading, isWhole, hasFailed, isBusy, selected, isUploadAllowed } = useWatched(photos);
  const [previewUri, setPreviewUri] = useState('');
  useOnFocus(() => void photos.load());
  useOnDataOutdated(photos.load);

  const count = records.length === 0 && (isLoading || hasFailed) ? UNKNOWN_FIGURE : records.length;
  const head = (
    <View style={styles.head}>
      {!isWhole && <StaleDataBanner inset onRetry={photos.load} busy={isLoading} />}
      <ListCard>
        <View style={styles.row}>
          <StatTile label="待上传" value={count} color={hues.warning.strong} />
          <StatTile label="已勾选" value={selected.size} color={hues.primary.strong} />
          <StatTile label="占用" value="—" />
        </View>
      </ListCard>
      <View style={styles.tip}>
        <Banner tone="warning" icon="circle-exclamation" text={isUploadAllowed ? TIP : TIP_WITHOUT_UPLOAD} />
      </View>
      {!isLoading && records.length > 0 && (
        <View style={[styles.row, styles.total]}>
          <Text color={colors.textSecondary}>{`共 ${records.length} 张待上传`}</Text>
          {isUploadAllowed && (
            <Button
              label="全部补传"
              kind="text"
              small
              disabled={isBusy}
              onPress={() => photos.upload(records.map(({ id }) => id))}
            />
          )}
        </View>
      )}
    </View>
  );
  const batch = { label: '批量补传', icon: 'cloud-arrow-up', busy: isBusy } as const;
  return (
    <Screen>
      <ScreenHeader title={`未上传照片 (${count})`} onBack={goBack} />
      {selected.size > 0 && (
        <SelectionBar
          marks={[]}
          count={`已选 ${selected.size} 张`}
          actions={isUploadAllowed ? [{ ...batch, onPress: () => photos.upload([...selected]) }] : []}
          hint={isUploadAllowed ? undefined : '后台已关闭上传'}
        />
      )}
      <List
        data={isLoading ? [] : records}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <PendingCard
            record={item}
            photos={photos}
            isTicked={selected.has(item.id)}
            isBusy={isBusy}
            isUploadAllowed={isUploadAllowed}
            onPreview={setPreviewUri}
          />
        )}
        ListHeaderComponent={head}
        ListEmptyComponent={
          isLoading ? (
            <Loading />
          ) : hasFailed ? (
            <LoadFailure onRetry={photos.load} />
          ) : (
            <EmptyState icon="circle-check" title="所有照片都已上传，没有待上传的照片" />
          )
        }
        contentContainerStyle={styles.list}
      />
      {!!previewUri && (
        <PlainViewer uri={previewUri} background={dim.pictureLight} onClose={() => setPreviewUri('')} />
      )}
    </Screen>
  );
}

type PendingCardProps = {
  record: PhotoRecord;
  photos: PendingPhotos;
  isTicked: boolean;
  isBusy: boolean;
  isUploadAllowed: boolean;
  onPreview: (uri: string) => void;
};

const PendingCard = memo(function PendingCard(props: PendingCardProps) {
  const { record, photos, isTicked, isBusy, isUploadAllowed, onPreview } = props;
  const { id, address, boundCustomerId, boundCustomerName = '', uploadError } = record;
  const uri = photoDisplayUri(record);
  return (
    <ListCard tone={isTicked ? 'primary' : undefined}>
      <View style={styles.row}>
        <Thumbnail uri={uri} onPress={() => onPreview(resolvePhotoUri(uri))} />
        <View style={styles.facts}>
          <Text strong numberOfLines={1}>
            {address || '（无地址）'}
          </Text>
          <Text variant="small" color={colors.textMuted}>
            {fmtTime(captureTime(record))}
          </Text>
          {!!boundCustomerId && (
            <Text variant="small" color={hues.success.strong} numberOfLines={1}>
              {`客户：${boundCustomerName}`}
            </Text>
          )}
          {!!uploadError && (
            <Text variant="small" color={hues.danger.strong} numberOfLines={1}>
              {`失败原因：${uploadError}`}
            </Text>
          )}
          <View style={[styles.row, styles.buttons]}>
            {isUploadAllowed && (
              <Button label="补传" kind="soft" small disabled={isBusy} onPress={() => photos.upload([id])} />
            )}
            <Button label="删除" kind="soft" tone="danger" small onPress={() => photos.remove(id)} />
          </View>
        </View>
        <TickBox checked={isTicked} onPress={() => photos.toggle(id)} />
      </View>
    </ListCard>
  );
});

const styles = StyleSheet.create({
  list: { gap: space.m, padding: space.l },
  head: { gap: space.m },
  row: { flexDirection: 'row', gap: space.m },
  tip: { borderRadius: radius.card, overflow: 'hidden' },
  total: { alignItems: 'center', justifyContent: 'space-between' },
  facts: { flex: 1, gap: 2 },
  buttons: { marginTop: space.xs },
});
