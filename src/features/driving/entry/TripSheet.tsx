import { useWatched } from '@/core/lib/Watched';
import { FailureBanner } from '@/records/base/answers/Unanswered';
import { useKeptInput } from '@/records/forms/keptInput';
import { BottomSheet, Button, hues, Text, TextField } from '@/ui';

import { driversInView } from '../list/rows';
import type { TripList } from '../list/TripList';
import { SmartDateInput } from '../trip/SmartDateInput';
import { BusinessTripFields, Labelled, SideBySide, VehicleField, WidePhoto } from '../trip/tripFields';
import { digitsOnly, tripOf } from '../trip/tripForm';
import { yuan } from '../values';
import type { DriverEditor } from './DriverEditor';
import { DriverChips, DriverEditOverlay } from './drivers';
import type { TripEntry } from './TripEntry';

interface TripSheetProps {
  list: TripList;
  entry: TripEntry;
  driverEditor: DriverEditor;
}

export function TripSheet({ list, entry, driverEditor }: TripSheetProps) {
  const { isOpen, isSaving, saved } = useWatched(entry);
  // Also while the sheet is closed: it still contains what was typed.
  useKeptInput(['trip'], entry.input, true, isSaving);
  if (!isOpen) return null;
  return (
    <>
      <BottomSheet
        title={saved ? '修改刚保存的记录' : '添加行车记录'}
        backdrop="keyboard"
        onClose={entry.close}
        footer={[{ label: saved ? '保存修改' : '添加记录', busy: isSaving, onPress: entry.handleAddRecord }]}
      >
        <Fields list={list} entry={entry} driverEditor={driverEditor} />
      </BottomSheet>
      <DriverEditOverlay editor={driverEditor} />
    </>
  );
}

function Fields({ list, entry, driverEditor }: TripSheetProps) {
  const state = useWatched(list);
  const { shown: people } = useWatched(list.people);
  const { form } = useWatched(entry);
  const { edit } = entry;
  const { cost, perPerson, desc } = tripOf(form, state.settings).estimate;
  return (
    <>
      <SmartDateInput
        label="日期"
        placeholder="请选择日期"
        value={form.record_date}
        onChange={(record_date) => edit({ record_date })}
      />
      <DriverChips
        drivers={state.drivers && driversInView(state.drivers, people)}
        chosen={form.driver}
        onChoose={(driver) => entry.chooseDriver(driver)}
        editor={driverEditor}
      />
      {!state.drivers && !state.isLoading && (
        <FailureBanner inset onRetry={() => list.load(() => void entry.presetDriver())} />
      )}
      <VehicleField value={form.vehicle_type} change={edit} />
      <TextField
        label="行驶里程 (km)"
        placeholder="请输入里程数"
        keypad="decimal"
        value={form.mileage}
        onChangeText={(text) => edit({ mileage: digitsOnly(text) })}
      />
      {form.mileage !== '' && (
        <Text variant="small" color={hues.primary.strong}>
          {`预估：${yuan(cost)} · 人均 ${yuan(perPerson)}（${desc}）`}
        </Text>
      )}
      <TextField
        label="备注 (可选)"
        placeholder="如：出差、送货等"
        value={form.note}
        onChangeText={(note) => edit({ note })}
      />
      <BusinessTripFields form={form} change={edit} onAddReceipts={entry.handlePickTollImage} />
      <Labelled label="拍照记录公路表 (可选)">
        {/* Above the buttons: below them, at the end of the sheet, a new photo would be out of sight. */}
        {form.photoUri !== '' && <WidePhoto uri={form.photoUri} onRemove={() => edit({ photoUri: '' })} />}
        <SideBySide>
          <Button label="拍照" icon="camera" kind="soft" grow onPress={entry.handleTakePhoto} />
          <Button label="相册" icon="image" kind="soft" grow onPress={entry.handlePickImage} />
        </SideBySide>
      </Labelled>
    </>
  );
}
