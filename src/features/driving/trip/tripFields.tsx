import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

import { toVehicleType, VEHICLE_TYPES, vehicleLabel, type VehicleType } from '@/records/driving';
import { resolvePhotoUri } from '@/records/photos';
import {
  Button,
  FieldLabel,
  type Hue,
  hues,
  IconButton,
  PhotoGrid,
  type PhotoGridProps,
  Picture,
  radius,
  space,
  SwitchRow,
  TextField,
  type Tone,
} from '@/ui';

import { type ChangeForm, digitsOnly, type TripForm } from './tripForm';

/** Fields that the sheet for a new trip and the form of a stored one have in common. */

const vehicleTones: Record<VehicleType, Tone> = { fuel: 'primary', ev: 'success', hybrid: 'warning' };

export const vehicleHue = (kind: unknown): Hue => hues[vehicleTones[toVehicleType(kind)]];

export function Labelled({ label, children }: { label: string; children: ReactNode }) {
  return (
    <View style={styles.labelled}>
      <FieldLabel label={label} />
      {children}
    </View>
  );
}

export const SideBySide = ({ children }: { children: ReactNode }) => (
  <View style={styles.row}>{children}</View>
);

export function VehicleField({ value, change }: { value: VehicleType; change: ChangeForm }) {
  return (
    <Labelled label="车辆类型">
      <SideBySide>
        {VEHICLE_TYPES.map((kind) => (
          <Button
            key={kind}
            label={vehicleLabel(kind)}
            kind={kind === value ? 'filled' : 'soft'}
            tone={kind === value ? vehicleTones[kind] : 'neutral'}
            small
            grow
            repeat
            onPress={() => change({ vehicle_type: kind })}
          />
        ))}
      </SideBySide>
    </Labelled>
  );
}

const RECEIPT_SIZE = 80;

export function Receipts({ uris, ...grid }: { uris: readonly string[] } & Omit<PhotoGridProps, 'photos'>) {
  const photos = uris.map((uri) => ({ uri: resolvePhotoUri(uri) }));
  return <PhotoGrid {...grid} photos={photos} size={RECEIPT_SIZE} />;
}

interface BusinessTripFieldsProps {
  form: TripForm;
  change: ChangeForm;
  onAddReceipts: () => unknown;
}

export function BusinessTripFields({ form, change, onAddReceipts }: BusinessTripFieldsProps) {
  const { businessTrip, highwayMileage, destination, tollFee, tollPhotoUris } = form;
  return (
    <SwitchRow
      title="是否出差（含高速）"
      value={businessTrip}
      onChange={(on) => change({ businessTrip: on })}
    >
      <TextField
        label="高速里程 (km，可报销)"
        placeholder="如：120"
        keypad="decimal"
        value={highwayMileage}
        onChangeText={(text) => change({ highwayMileage: digitsOnly(text) })}
      />
      <TextField
        label="出差目的地"
        placeholder="如：乌鲁木齐"
        value={destination}
        onChangeText={(text) => change({ destination: text })}
      />
      <TextField
        label="收费站费用 (元，可报销)"
        placeholder="如：85.5"
        keypad="decimal"
        value={tollFee}
        onChangeText={(text) => change({ tollFee: digitsOnly(text) })}
      />
      <Labelled label="高速费 / 收费票照片 (可选)">
        <Receipts
          uris={tollPhotoUris}
          addLabel="添加票据"
          onAdd={onAddReceipts}
          onRemove={(_, at) => change({ tollPhotoUris: tollPhotoUris.toSpliced(at, 1) })}
        />
      </Labelled>
    </SwitchRow>
  );
}

/** Odometer photo in full width. */
export function WidePhoto({
  uri,
  fallback,
  onRemove,
}: {
  uri: string;
  fallback?: string;
  onRemove?: () => void;
}) {
  return (
    <View>
      <Picture uri={resolvePhotoUri(uri)} fallback={fallback} label="公路表照片" style={styles.photo} />
      {onRemove && (
        <View style={styles.remove}>
          <IconButton icon="xmark" label="移除照片" kind="floating" tone="danger" onPress={onRemove} />
        </View>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  labelled: { gap: space.s },
  row: { flexDirection: 'row', gap: space.s },
  photo: { width: '100%', height: 150, borderRadius: radius.field },
  remove: { position: 'absolute', top: space.s, right: space.s },
});
