import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useWatched } from '@/core/lib/Watched';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useOnFocus } from '@/core/navigation/focus';
import { type SafeRouter, useSafeRouter } from '@/core/navigation/safeRouter';
import { lookUp } from '@/records/base/fields';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { FloatingFilterButton } from '@/records/people/button/FloatingFilterButton';
import { MOST_PHOTOS, onPhotosSent, type PhotoRecord } from '@/records/photos';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  type AlertOperations,
  Banner,
  colors,
  dim,
  EmptyState,
  FAB_CLEARANCE,
  List,
  PhotoPager,
  SaveBar,
  Screen,
  ScreenHeader,
  SearchBox,
  SelectionBar,
  SoftCover,
  SourceSheet,
  space,
  Text,
  useAlert,
} from '@/ui';

import { CustomerPicker } from './CustomerPicker';
import { DateChips } from './DateChips';
import { photoActions } from './photoActions';
import { PhotoBinding } from './PhotoBinding';
import { canDeleteRecord, filterPhotos, ownerOf } from './photoFilter';
import { PhotoList } from './PhotoList';
import { type Gallery, galleryOf } from './photoLook';
import { PhotoRow, type RowActions } from './PhotoRow';

const WAYS_OUT = [
  { key: 'save', icon: 'download', label: '保存到手机相册' },
  { key: 'share', icon: 'share-nodes', label: '分享到...' },
] as const;

interface Surroundings {
  router: SafeRouter;
  alert: AlertOperations;
  showGallery: (gallery: Gallery) => void;
  showSheet: (record: PhotoRecord) => void;
}

/** Creates the screen's parts once, so that a row is only rendered again when its record changes. */
function createParts({ router, alert, showGallery, showSheet }: Surroundings) {
  const list = new PhotoList();
  const binding = new PhotoBinding({ alert, push: router.push, loadRecords: list.loadRecords });
  const actions = photoActions(list, alert);
  const rowActions: RowActions = {
    handlePreviewImage(record) {
      const { records, filter, isUploadOn } = list.current();
      const shown = filterPhotos(records, filter, list.people.current().shown);
      showGallery(galleryOf(shown, record, isUploadOn));
    },
    handleLongPressThumbnail: showSheet,
    tick: ({ id }) => list.toggleSelect(id),
    remove: actions.handleDeleteSingle,
    navigate: actions.navigate,
    copyAddress: actions.copyAddress,
    bind: (record) => binding.handleBindCustomer(record),
    newCustomer: (record) => binding.handleNewCustomer(record),
    addVisit: (record) => binding.handleAddVisit(record),
    openCustomer: (record) => binding.openCustomer(record),
  };
  return { list, binding, actions, rowActions };
}

/** List of the site photos, which can be searched and bound to customers. */
export function PhotoRecordsScreen() {
  const router = useSafeRouter();
  const alert = useAlert();
  const goBack = useBackOrCustomerList();
  const [gallery, showGallery] = useState<Gallery | null>(null);
  const [sheetRecord, showSheet] = useState<PhotoRecord | null>(null);
  const [{ list, binding, actions, rowActions }] = useState(() =>
    createParts({ router, alert, showGallery, showSheet }),
  );
  const {
    records,
    isLoading,
    isWhole,
    isCut,
    hasFailed: hasNothing,
    isUploadOn,
    showsFailures,
    boundNames,
    filter,
    limit,
    selected,
  } = useWatched(list);
  const { shown: people } = useWatched(list.people);

  useOnFocus(() => void list.refresh());
  useOnDataOutdated(list.loadRecords);
  useOnFocus(() => onPhotosSent(() => void list.loadRecords()));

  // The search field updates at once, the rows follow.
  const search = useDeferredValue(filter.search);
  const filtered = filterPhotos(records, { ...filter, search }, people);
  const hasMore = limit < filtered.length;
  const hasFailed = ({ uploadError }: PhotoRecord) => showsFailures && Boolean(uploadError);
  const failedCount = records.filter(hasFailed).length;
  const selectable = filtered.filter((record) => canDeleteRecord(record, people)).map(({ id }) => id);
  const areAllSelected = selectable.length > 0 && selectable.every((id) => selected?.has(id));
  const toggleSelectAll = () => list.select(areAllSelected ? [] : selectable);

  const handOut = async (way: 'save' | 'share', { photoUri }: PhotoRecord) => {
    const action = way === 'save' ? actions.handleSaveToAlbum : actions.handleSharePhoto;
    if (await action(photoUri)) showSheet(null);
  };
  const renderRecord = ({ item }: { item: PhotoRecord }) => (
    <PhotoRow
      record={item}
      uploaderName={item.uploaderName || lookUp(people?.people.members.names ?? {}, ownerOf(item))}
      customerName={item.boundCustomerName || boundNames.get(String(item.boundCustomerId))}
      isUploadOn={isUploadOn}
      hasFailed={hasFailed(item)}
      canDelete={canDeleteRecord(item, people)}
      selected={selected?.has(item.id)}
      actions={rowActions}
    />
  );
  return (
    <Screen>
      <ScreenHeader
        title={`拍照记录 (${records.length === 0 && (isLoading || hasNothing) ? UNKNOWN_FIGURE : filtered.length})`}
        onBack={goBack}
        actions={[{ label: selected ? '取消' : '选择', onPress: () => list.select(selected ? null : []) }]}
      />
      {selected && (
        <SelectionBar
          square
          marks={[{ label: '全选', checked: areAllSelected, onPress: toggleSelectAll }]}
          actions={[
            {
              label: `删除 (${selected.size})`,
              tone: 'danger',
              disabled: selected.size === 0,
              onPress: actions.handleBatchDelete,
            },
          ]}
        />
      )}
      {!selected && failedCount > 0 && (
        <Banner
          tone="danger"
          icon="cloud-arrow-up"
          text={`有 ${failedCount} 张照片上传失败`}
          action={{ label: '查看 / 重试', onPress: () => router.push('/photo-pending') }}
          opens
        />
      )}
      {!selected && (
        <View style={styles.search}>
          <SearchBox value={filter.search} onChange={list.search} placeholder="搜索地址..." />
        </View>
      )}
      <List
        data={filtered.slice(0, limit)}
        keyExtractor={({ id }) => id}
        renderItem={renderRecord}
        ListHeaderComponent={
          selected ? null : (
            <View style={styles.head}>
              {!isWhole && <StaleDataBanner inset onRetry={list.loadRecords} busy={isLoading} />}
              <DateChips
                list={list}
                chip={filter.chip}
                customStart={filter.customStart}
                customEnd={filter.customEnd}
              />
            </View>
          )
        }
        ListEmptyComponent={
          isLoading || !isWhole ? null : hasNothing ? (
            <LoadFailure onRetry={list.loadRecords} />
          ) : (
            <NoPhotos isSearching={search !== ''} isCut={isCut} />
          )
        }
        ListFooterComponent={
          filtered.length === 0 || !(isWhole || hasMore) ? null : (
            <Text variant="small" color={colors.textMuted} align="center" style={styles.footer}>
              {hasMore ? '上滑加载更多...' : isCut ? CUT : `已加载全部 ${filtered.length} 条记录`}
            </Text>
          )
        }
        onEndReached={hasMore ? list.handleLoadMore : undefined}
        onEndReachedThreshold={0.5}
        initialNumToRender={4}
        removeClippedSubviews
        contentContainerStyle={styles.rows}
      />
      <SaveBar buttons={[{ label: '拍照', icon: 'camera', onPress: () => router.push('/camera') }]} />
      <FloatingFilterButton people={list.people} bottomOffset={100} rightOffset={16} />
      {isLoading && (
        <View style={styles.mask}>
          <SoftCover text="正在加载…" />
        </View>
      )}
      <CustomerPicker binding={binding} />
      {gallery && (
        <PhotoPager
          {...gallery}
          onClose={() => showGallery(null)}
          onShare={(index) => void actions.handleSharePhoto(gallery.photos[index]!.uri)}
        />
      )}
      {sheetRecord && (
        <SourceSheet
          title="照片"
          sources={WAYS_OUT}
          staysOpen
          onSelect={(way) => handOut(way, sheetRecord)}
          onClose={() => showSheet(null)}
        />
      )}
    </Screen>
  );
}

const CUT = `仅含最新 ${MOST_PHOTOS} 条`;

/** When the list was cut off, there may be older matches. */
function NoPhotos({ isSearching, isCut }: { isSearching: boolean; isCut: boolean }) {
  const [title, hint] = isSearching
    ? ['未找到匹配的记录', '请尝试其他关键词']
    : ['暂无拍照记录', '点击下方按钮开始拍照'];
  return <EmptyState icon="camera" title={title} hint={isCut ? CUT : hint} />;
}

const styles = StyleSheet.create({
  search: { paddingHorizontal: space.l, paddingTop: space.m },
  head: { gap: space.s },
  rows: { gap: space.m, paddingHorizontal: space.l, paddingTop: space.s },
  footer: { marginBottom: FAB_CLEARANCE },
  mask: { ...StyleSheet.absoluteFill, backgroundColor: dim.busyLight },
});
