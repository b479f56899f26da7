import { StyleSheet, View } from 'react-native';

import { formatDateWithWeekDay, momentText } from '@/core/lib/dateText';
import { numberOrNull } from '@/records/base/fields';
import { isPlaceholderOperatorName, normalizeOperatorName } from '@/records/base/operatorNames';
import { timeOf } from '@/records/base/times';
import {
  estimateFuelCost,
  type FuelRecord,
  type FuelSettings,
  toNumber,
  toVehicleType,
  VEHICLES,
} from '@/records/driving';
import { resolvePhotoUri } from '@/records/photos';
import { Button, colors, Dot, hues, Row, Section, space, Text, Timeline, Touchable } from '@/ui';

import { BusinessLine } from '../trip/BusinessLine';
import { Labelled, Receipts, vehicleHue, WidePhoto } from '../trip/tripFields';
import { formOf } from '../trip/tripForm';
import { changesOf, photoOf, receiptsOf, textOf, tripDay, yuan } from '../values';
import { handleSavePhotoToLocal, handleSharePhoto, type TripDetailState } from './TripDetail';

const vehicleText = (kind: unknown) => {
  const { label, pricing } = VEHICLES[toVehicleType(kind)];
  return `${label}（${pricing}）`;
};

const distanceOf = ({ mileage }: FuelRecord) =>
  numberOrNull(mileage) === null ? '-' : `${toNumber(mileage)} km`;
const timeText = (time: unknown) => momentText(timeOf(time)) || '-';

/** Returns the trip's cost, or an estimate if it was saved without one. */
function costText(trip: FuelRecord, settings: FuelSettings | null): string {
  if (toNumber(trip.fuel_cost)) return yuan(trip.fuel_cost);
  if (!toNumber(trip.mileage)) return '-';
  const options = { businessTrip: Boolean(trip.business_trip), highwayMileage: trip.highway_mileage };
  return yuan(estimateFuelCost(trip.mileage, trip.vehicle_type, settings, options).cost);
}

/** The two cards of a trip that is being looked at. */
export function TripFacts({ trip, onView }: { trip: FuelRecord; onView: (uri: string) => void }) {
  const photo = photoOf(trip);
  const receipts = receiptsOf(trip);
  return (
    <>
      <Section>
        <Row label="日期" value={formatDateWithWeekDay(tripDay(trip)) || '-'} />
        <Row label="驾驶员" value={formOf(trip).driver || '-'} />
        <Row
          label="车辆类型"
          value={vehicleText(trip.vehicle_type)}
          right={<Dot color={vehicleHue(trip.vehicle_type).bright} />}
        />
        <Row label="里程数 (km)" value={distanceOf(trip)} />
        <Row label="备注" value={textOf(trip.note) || '-'} />
        {!!trip.business_trip && (
          <View style={styles.padded}>
            <Labelled label="出差 / 高速">
              <BusinessLine trip={trip} unit=" km" />
              {receipts.length > 0 && <Receipts uris={receipts} onOpen={({ uri }) => onView(uri)} />}
            </Labelled>
          </View>
        )}
      </Section>
      {photo !== '' && (
        <Section
          title="照片"
          right={
            <>
              <Button
                label="分享"
                icon="share-nodes"
                kind="text"
                small
                onPress={() => handleSharePhoto(trip)}
              />
              <Button
                label="保存"
                icon="download"
                kind="text"
                small
                onPress={() => handleSavePhotoToLocal(trip)}
              />
            </>
          }
        >
          <Touchable
            aria-label="查看照片"
            onPress={() => onView(resolvePhotoUri(photo))}
            style={styles.padded}
          >
            <WidePhoto uri={photo} fallback={textOf(trip.photo_local_uri)} />
          </Touchable>
        </Section>
      )}
    </>
  );
}

/** Cards of a trip that can't be edited: its cost, creation time, last editor and change history. */
export function TripCostAndHistory({
  trip,
  netHistory,
  settings,
}: Pick<TripDetailState, 'netHistory' | 'settings'> & { trip: FuelRecord }) {
  const nameOf = (person: unknown) => netHistory?.names.get(textOf(person)) || textOf(person);
  const editor = nameOf(trip.updated_by);
  const changes = (netHistory?.changes ?? changesOf(trip) ?? []).map((change) => ({
    ...change,
    user: nameOf(change.user),
  }));
  return (
    <>
      <Section title="费用信息">
        <Row label="里程数" value={distanceOf(trip)} />
        <Row label={trip.vehicle_type === 'ev' ? '电费' : '油费'} value={costText(trip, settings)} />
        <Text variant="small" color={colors.textMuted} style={styles.padded}>
          每人分摊金额由系统根据当前筛选范围内的驾驶员人数自动平摊计算，详见列表页“人均”显示和导出文件。
        </Text>
      </Section>
      <Section title="记录信息">
        <Row label="创建时间" value={timeText(trip.created_at)} />
        <Row label="最后编辑" value={isPlaceholderOperatorName(editor) ? '未记录' : editor} />
      </Section>
      {changes.length > 0 && (
        <Section title="修改记录">
          <View style={styles.padded}>
            <Timeline entries={changes.map(changeRow)} />
          </View>
        </Section>
      )}
    </>
  );
}

function changeRow({ action, changes, user, timestamp }: Readonly<Record<string, unknown>>, at: number) {
  const isDeletion = action === 'delete' || action === '删除';
  const isCreation = action === 'create' || action === '创建';
  const [text, color] = isDeletion
    ? ['删除了此记录', hues.danger.strong]
    : isCreation
      ? ['创建了此记录', hues.success.strong]
      : [textOf(changes) || '修改了记录', colors.text];
  return {
    key: String(at),
    color: isDeletion ? hues.danger.bright : hues.primary.bright,
    content: (
      <>
        <Text variant="small" color={colors.textMuted}>
          {`${timeText(timestamp)} · ${normalizeOperatorName(user)}`}
        </Text>
        <Text color={color}>{text}</Text>
      </>
    ),
  };
}

const styles = StyleSheet.create({ padded: { paddingVertical: space.s } });
