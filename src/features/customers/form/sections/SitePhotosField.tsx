import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { resolvePhotoUri } from '@/records/photos';
import { Button, PhotoGrid, SourceSheet, useAlert } from '@/ui';
import { PhotoZoomModal } from '@/ui/viewers';

import { useField, useFormFields } from '../FormContext';
import { FormField } from './formParts';
import { photograph, pickPhotos } from './placeAndPhotos';

/** Offered to screens; none draws it. */
export { Picture as SitePhotoThumb } from '@/ui/viewers/Picture';

const SOURCES = [
  { key: 'gallery', icon: 'images', label: '从相册选择', hint: '选择已有照片' },
  { key: 'camera', icon: 'camera', label: '现场拍照', hint: '使用相机拍照' },
] as const;

/** `fallback` is shown when the photo that the form was started with can't be loaded. */
export function SitePhotosField({ fallback }: { fallback?: string }) {
  const fields = useFormFields();
  const alert = useAlert();
  const addresses = useField('sitePhotos');
  const [started] = useState(() => (fallback ? addresses[0] : undefined));
  const [isAdding, setAdding] = useState(false);
  const [isArriving, setArriving] = useState(false);
  const [zoomed, setZoomed] = useState('');

  const photos = addresses.map((address) => ({
    uri: resolvePhotoUri(address),
    fallback: address === started ? fallback : undefined,
  }));
  const add = async (source: 'gallery' | 'camera') => {
    setArriving(true);
    await (source === 'camera' ? photograph : pickPhotos)(fields, alert);
    setArriving(false);
  };
  const remove = (_: unknown, removed: number) =>
    fields.change({ sitePhotos: addresses.filter((_, index) => index !== removed) });
  return (
    <FormField label="现场照片（可多选）">
      <PhotoGrid
        photos={photos}
        onAdd={() => setAdding(true)}
        adding={isArriving}
        onRemove={remove}
        onOpen={({ uri }) => setZoomed(uri)}
      />
      {photos.length > 0 && (
        <View style={styles.clear}>
          <Button
            label="清空所有照片"
            kind="text"
            tone="danger"
            small
            onPress={() => fields.change({ sitePhotos: [] })}
          />
        </View>
      )}
      {isAdding && (
        <SourceSheet title="选择照片来源" sources={SOURCES} onSelect={add} onClose={() => setAdding(false)} />
      )}
      <PhotoZoomModal visible={zoomed !== ''} uri={zoomed} onClose={() => setZoomed('')} />
    </FormField>
  );
}

const styles = StyleSheet.create({ clear: { alignSelf: 'flex-start' } });
