import { useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { DateField } from '@/core/fields/DateField';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import type { FuelDriver } from '@/records/driving';
import {
  BottomSheet,
  Button,
  Loading,
  PhotoGrid,
  PickerField,
  PickList,
  Section,
  SourceSheet,
  space,
  TextField,
} from '@/ui';

import { BusinessTripFields, VehicleField, WidePhoto } from '../trip/tripFields';
import type { TripForm } from '../trip/tripForm';
import { tripDay } from '../values';
import type { TripDetail } from './TripDetail';

const SOURCES = [
  { key: 'camera', icon: 'camera', label: '拍照' },
  { key: 'library', icon: 'image', label: '从相册选择' },
] as const;

interface TripEditorProps {
  detail: TripDetail;
  form: TripForm;
  drivers: readonly FuelDriver[] | null;
}

/** The two cards of a trip that is being edited. */
export function TripEditor({ detail, form, drivers }: TripEditorProps) {
  const { edit } = detail;
  const { isLoading } = useWatched(detail);
  const [sheet, setSheet] = useState<'driver' | 'source' | null>(null);
  const closeSheet = () => setSheet(null);
  const handlePickPhoto = () => setSheet('source');
  const handleDriverSelect = (driver?: FuelDriver) => {
    edit({ driver: driver?.name ?? '', driver_user_id: String(driver?.id ?? '') });
    closeSheet();
  };

  const handleDateChange = (record_date: string) => edit({ record_date });
  return (
    <>
      <Section>
        <View style={styles.fields}>
          <DateField label="日期" placeholder="选择日期" value={tripDay(form)} onChange={handleDateChange} />
          <PickerField
            label="驾驶员"
            placeholder="选择驾驶员"
            icon="chevron-down"
            text={form.driver}
            onPress={() => setSheet('driver')}
          />
          <VehicleField value={form.vehicle_type} change={edit} />
          <TextField
            label="里程数 (km)"
            placeholder="请输入里程数"
            keypad="decimal"
            value={form.mileage}
            onChangeText={(mileage) => edit({ mileage })}
          />
          <TextField
            label="备注"
            placeholder="请输入备注"
            lines={3}
            value={form.note}
            onChangeText={(note) => edit({ note })}
          />
          <BusinessTripFields form={form} change={edit} onAddReceipts={detail.handlePickTollImage} />
        </View>
      </Section>
      <Section title="照片">
        <View style={styles.fields}>
          {form.photoUri ? (
            <>
              <WidePhoto uri={form.photoUri} onRemove={() => edit({ photoUri: '' })} />
              <Button label="更换照片" icon="camera" kind="soft" onPress={handlePickPhoto} />
            </>
          ) : (
            <PhotoGrid photos={[]} onAdd={handlePickPhoto} />
          )}
        </View>
      </Section>
      {sheet === 'driver' && (
        <BottomSheet
          title="选择驾驶员"
          maxHeight={0.6}
          ownScroll
          onClose={closeSheet}
          footer={[
            { label: '取消', tone: 'neutral', onPress: closeSheet },
            { label: '清空', kind: 'outline', onPress: () => handleDriverSelect() },
          ]}
        >
          <View style={styles.drivers}>
            {drivers ? (
              <PickList
                items={drivers.map(({ id, name }) => ({ value: String(id), label: name }))}
                selected={drivers.filter(({ name }) => name === form.driver).map(({ id }) => String(id))}
                emptyText="暂无可选驾驶员"
                onChange={([picked]) => handleDriverSelect(drivers.find(({ id }) => String(id) === picked))}
              />
            ) : isLoading ? (
              <Loading />
            ) : (
              <LoadFailure onRetry={() => detail.load()} />
            )}
          </View>
        </BottomSheet>
      )}
      {sheet === 'source' && (
        <SourceSheet
          title="选择照片来源"
          sources={SOURCES}
          onSelect={(source) =>
            source === 'camera' ? detail.handleTakePhoto() : detail.handlePickFromLibrary()
          }
          onClose={closeSheet}
        />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  fields: { gap: space.m, paddingVertical: space.s },
  drivers: { flexShrink: 1, paddingBottom: space.m },
});
