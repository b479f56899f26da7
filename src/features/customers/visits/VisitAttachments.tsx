import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { resolvePhotoUri } from '@/records/photos';
import { Button, colors, hues, PhotoGrid, PhotoZoomModal, SourceSheet, space, Text } from '@/ui';

import { useField, useFormFields, useProblem } from '../form/FormContext';
import { FileList } from '../form/sections/FilesSection';
import { FieldPlace, FormSection } from '../form/sections/formParts';
import { handlePhotoLongPress } from '../photoChoice';
import { type FilesField, handlePickFromFiles, handlePickFromGallery } from './visitFiles';
import { handlePickPhotoFromGallery, handleTakePhoto } from './visitPhotos';

type AttachmentProps = { isReadOnly: boolean };

const FILE_SOURCES = [
  { key: 'gallery', icon: 'images', label: '从相册选择' },
  { key: 'files', icon: 'file-pdf', label: '从文件选择' },
] as const;

const PICKERS = { gallery: handlePickFromGallery, files: handlePickFromFiles };

/** Bills and contracts to add to those that the customer has. */
export function VisitFilesSection({ isReadOnly }: AttachmentProps) {
  const fields = useFormFields();
  const [target, setTarget] = useState<FilesField | null>(null);

  const handlePickBill = () => setTarget('bills');
  const handlePickContract = () => setTarget('contracts');
  return (
    <FormSection title="电费账单和合同" icon="file-contract">
      <FileList
        list="bills"
        title="电费账单"
        emptyText="暂无电费账单"
        onAdd={isReadOnly ? undefined : handlePickBill}
      />
      <FileList
        list="contracts"
        title="合同文件"
        emptyText="暂无合同文件"
        onAdd={isReadOnly ? undefined : handlePickContract}
      />
      {target && (
        <SourceSheet
          title="选择文件来源"
          sources={FILE_SOURCES}
          onSelect={(source) => PICKERS[source](fields, target)}
          onClose={() => setTarget(null)}
        />
      )}
    </FormSection>
  );
}

const PHOTO_SOURCES = [
  { key: 'camera', icon: 'camera', label: '拍照' },
  { key: 'gallery', icon: 'images', label: '从相册选择' },
] as const;

export function VisitPhotosSection({ isReadOnly }: AttachmentProps) {
  const fields = useFormFields();
  const photos = useField('sitePhotos');
  const [isAdding, setAdding] = useState(false);
  const [isArriving, setArriving] = useState(false);
  const [zoomed, setZoomed] = useState('');

  const add = async (source: 'camera' | 'gallery') => {
    setArriving(true);
    const picking = source === 'camera' ? handleTakePhoto() : handlePickPhotoFromGallery();
    await fields.addPicked('sitePhotos', picking);
    setArriving(false);
  };
  const handleRemovePhoto = (index: number) =>
    fields.change(({ sitePhotos }) => ({ sitePhotos: sitePhotos.filter((_, other) => other !== index) }));

  return (
    <FormSection title="现场照片" icon="images">
      <PhotoGrid
        photos={photos.map((photo) => ({ uri: resolvePhotoUri(photo) }))}
        onOpen={({ uri }) => setZoomed(uri)}
        onLongPress={(_, index) => handlePhotoLongPress(photos[index]!, () => handleRemovePhoto(index))}
        onAdd={isReadOnly ? undefined : () => setAdding(true)}
        addLabel="拍照或从相册选择"
        adding={isArriving}
        onRemove={isReadOnly ? undefined : (_, index) => handleRemovePhoto(index)}
      />
      {isAdding && (
        <SourceSheet
          title="添加照片"
          sources={PHOTO_SOURCES}
          onSelect={add}
          onClose={() => setAdding(false)}
        />
      )}
      <PhotoZoomModal visible={zoomed !== ''} uri={zoomed} onClose={() => setZoomed('')} />
    </FormSection>
  );
}

const LOOKUP_TEXTS = {
  locating: '正在获取位置...',
  located: '定位成功',
  failed: '定位失败，请点击刷新',
} as const;

export function PlaceSection({ isReadOnly, onLocate }: AttachmentProps & { onLocate: () => Promise<void> }) {
  const address = useField('address');
  const lookup = useField('lookup');
  const place = lookup ? LOOKUP_TEXTS[lookup] : address;
  const problem = useProblem('address');
  return (
    <FormSection title="当前位置" icon="location-dot">
      <FieldPlace name="address" style={styles.place}>
        <Text color={place ? colors.text : colors.textMuted} numberOfLines={2}>
          {place || '未获取位置'}
        </Text>
        {problem && (
          <Text variant="small" color={hues.danger.strong} role="alert">
            {problem}
          </Text>
        )}
        {!isReadOnly && (
          <View style={styles.locate}>
            <Button label="获取位置信息" icon="location-crosshairs" kind="soft" small onPress={onLocate} />
          </View>
        )}
      </FieldPlace>
    </FormSection>
  );
}

const styles = StyleSheet.create({
  place: { gap: space.m },
  locate: { alignSelf: 'flex-start' },
});
