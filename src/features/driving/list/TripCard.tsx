import { memo } from 'react';
import { StyleSheet, View } from 'react-native';

import { formatDateWithWeekDay } from '@/core/lib/dateText';
import { type FuelDriver, type FuelRecord, vehicleLabel } from '@/records/driving';
import { resolvePhotoUri } from '@/records/photos';
import { Badge, Button, colors, hues, Icon, ListCard, Picture, radius, space, Text } from '@/ui';

import { BusinessLine } from '../trip/BusinessLine';
import { SideBySide, vehicleHue } from '../trip/tripFields';
import { yuan } from '../values';
import { rowOf } from './rows';
import type { TripList } from './TripList';

interface TripCardProps {
  trip: FuelRecord;
  drivers: readonly FuelDriver[] | null;
  hasActions: boolean;
  list: TripList;
  onOpen: (params: { id: string; editMode?: 'true' }) => void;
}

export const TripCard = memo(function TripCard({ trip, drivers, hasActions, list, onOpen }: TripCardProps) {
  const row = rowOf(trip, drivers);
  const { id, toll_photos: receipts, record_per_person_cost: perPerson } = row;
  const hue = vehicleHue(row.vehicle_type);
  return (
    <ListCard
      onPress={() => (hasActions ? list.showActions(null) : onOpen({ id }))}
      onLongPress={() => list.showActions(hasActions ? null : id)}
    >
      <SideBySide>
        <View style={styles.texts}>
          <View style={styles.head}>
            <Icon name="user" color={colors.disabled} />
            <Text variant="emphasis" numberOfLines={1} style={styles.name}>
              {row.driver_name || '未指定驾驶员'}
            </Text>
            <Badge label={vehicleLabel(row.vehicle_type)} bg={hue.tint} text={hue.strong} />
            {row.photo_uri !== '' && (
              <Picture uri={resolvePhotoUri(row.photo_uri)} style={styles.thumbnail} />
            )}
          </View>
          <Text variant="small" color={colors.textMuted}>
            {formatDateWithWeekDay(row.record_date)}
          </Text>
          {row.note !== '' && (
            <Text variant="small" color={colors.textSecondary} numberOfLines={1}>
              {row.note}
            </Text>
          )}
        </View>
        <View style={styles.figures}>
          <Text variant="emphasis">{`${row.mileage} km`}</Text>
          {perPerson !== null && (
            <Text variant="small" color={hues.primary.strong}>{`人均 ${yuan(perPerson)}`}</Text>
          )}
        </View>
      </SideBySide>
      {row.business_trip && (
        <BusinessLine trip={row} unit="km" more={receipts.length > 0 && `票据×${receipts.length}`} />
      )}
      {hasActions && (
        <SideBySide>
          <Button
            label="编辑"
            icon="pen"
            kind="soft"
            small
            onPress={() => {
              list.showActions(null);
              onOpen({ id, editMode: 'true' });
            }}
          />
          <Button
            label="删除"
            icon="trash-can"
            kind="soft"
            tone="danger"
            small
            onPress={() => list.handleDeleteRecord(id)}
          />
        </SideBySide>
      )}
    </ListCard>
  );
});

const styles = StyleSheet.create({
  texts: { flex: 1, gap: space.xs },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  name: { flexShrink: 1 },
  thumbnail: { width: 28, height: 28, borderRadius: radius.badge },
  figures: { alignItems: 'flex-end', gap: space.xs },
});
