import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { captureTime, type PhotoRecord } from '@/records/photos';
import {
  Button,
  colors,
  hues,
  Icon,
  IconButton,
  ListCard,
  MIN_TOUCH_SIZE,
  radius,
  space,
  Text,
  Touchable,
} from '@/ui';

import { Thumbnail } from '../Thumbnail';
import { TickBox } from '../TickBox';
import { formatTime, shownPhotoUri, uploaderLine, uploadLine } from './photoLook';

export type RowActions = Record<
  | 'handlePreviewImage'
  | 'handleLongPressThumbnail'
  | 'tick'
  | 'remove'
  | 'navigate'
  | 'copyAddress'
  | 'bind'
  | 'newCustomer'
  | 'addVisit'
  | 'openCustomer',
  (record: PhotoRecord) => unknown
>;

type PhotoRowProps = {
  record: PhotoRecord;
  uploaderName: string | undefined;
  customerName: string | undefined;
  isUploadOn: boolean;
  hasFailed: boolean;
  canDelete: boolean;
  /** Undefined outside of selection mode. */
  selected: boolean | undefined;
  actions: RowActions;
};

export const PhotoRow = memo(function PhotoRow(props: PhotoRowProps) {
  const { record, uploaderName, customerName, isUploadOn, hasFailed, canDelete, selected, actions } = props;
  const { address, latitude, longitude } = record;
  const isSelecting = selected !== undefined;
  const uri = shownPhotoUri(record, isUploadOn);
  const position =
    latitude && longitude ? `${Number(latitude).toFixed(4)}, ${Number(longitude).toFixed(4)}` : '';
  const lines = [uploaderLine(record, uploaderName), uploadLine(record, uri, hasFailed)];
  const isBound = Boolean(record.boundCustomerId);
  const button = (label: string, action: keyof RowActions, tone?: 'success') => (
    <Button label={label} kind="soft" tone={tone} small grow onPress={() => actions[action](record)} />
  );
  return (
    <ListCard tone={selected ? 'primary' : undefined}>
      <View style={styles.main}>
        {isSelecting && canDelete && <TickBox checked={selected} onPress={() => actions.tick(record)} />}
        <Thumbnail
          uri={uri}
          missingText={isUploadOn ? '照片未同步' : '后台已关闭照片上传'}
          isBound={isBound}
          onPress={() => actions.handlePreviewImage(record)}
          onLongPress={isSelecting ? undefined : () => actions.handleLongPressThumbnail(record)}
        />
        <View style={styles.facts}>
          <Text variant="badge" style={!isSelecting && canDelete && styles.besideRemove}>
            {formatTime(captureTime(record))}
          </Text>
          <Text color={address ? colors.text : hues.warning.strong} numberOfLines={2}>
            {address || '地址未获取'}
          </Text>
          <Text variant="caption" color={position ? colors.textMuted : hues.warning.strong}>
            {position || '经纬度未获取'}
          </Text>
          {lines.map(
            (line) =>
              line && (
                <Text key={line.text} variant="caption" color={hues[line.tone].strong}>
                  {line.text}
                </Text>
              ),
          )}
        </View>
      </View>
      {!isSelecting && canDelete && (
        <View style={styles.remove}>
          <IconButton
            icon="trash-can"
            label="删除"
            tone="danger"
            size={16}
            onPress={() => actions.remove(record)}
          />
        </View>
      )}
      {!isSelecting && Boolean(position || address || isBound) && (
        <View style={styles.buttons}>
          {!!position && button('导航', 'navigate', 'success')}
          {!!address && button('复制地址', 'copyAddress')}
          {isBound && button('添加拜访', 'addVisit')}
        </View>
      )}
      {!isSelecting && !isBound && (
        <View style={styles.buttons}>
          {button('绑定客户', 'bind')}
          {button('新建客户', 'newCustomer')}
          {button('添加拜访', 'addVisit')}
        </View>
      )}
      {!isSelecting && isBound && (
        <Touchable onPress={() => actions.openCustomer(record)} style={styles.bound}>
          <Text color={hues.success.strong} numberOfLines={1} style={styles.facts}>
            {`已绑定：${customerName || '（未知客户）'}`}
          </Text>
          <Icon name="chevron-right" color={hues.success.strong} />
        </Touchable>
      )}
    </ListCard>
  );
});

const styles = StyleSheet.create({
  main: { flexDirection: 'row', gap: space.m },
  facts: { flex: 1, gap: 2 },
  besideRemove: { marginRight: space.l },
  remove: { position: 'absolute', top: 0, right: 0 },
  buttons: { flexDirection: 'row', gap: space.s },
  bound: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: MIN_TOUCH_SIZE,
    paddingHorizontal: space.m,
    borderRadius: radius.field,
    backgroundColor: hues.success.tint,
  },
});
