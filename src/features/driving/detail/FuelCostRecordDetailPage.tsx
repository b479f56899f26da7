import { useEffect, useEffectEvent, useState } from 'react';
import { ScrollView, StyleSheet } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useBackButton, useOnFocus, useOnNetworkBack } from '@/core/navigation/focus';
import { useNetBack, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { askToLeave } from '@/features/customers';
import { LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import { useKeptInput } from '@/records/forms/keptInput';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  colors,
  EmptyState,
  type HeaderAction,
  Loading,
  PlainViewer,
  SaveBar,
  Screen,
  ScreenHeader,
  space,
  useAlert,
  useScreenFocus,
} from '@/ui';

import { textOf } from '../values';
import { TripCostAndHistory, TripFacts } from './cards';
import { TripDetail } from './TripDetail';
import { TripEditor } from './TripEditor';

const TITLE = '行车记录详情';
/** How long a deleted trip stays on screen. */
const LEAVE_AFTER_MS = 1000;

export function FuelCostRecordDetailPage() {
  const { id, editMode } = useSafeSearchParams();
  return <Trip key={textOf(id)} id={textOf(id)} opensEditing={editMode === 'true'} />;
}

function Trip({ id, opensEditing }: { id: string; opensEditing: boolean }) {
  const back = useNetBack('/fuel-cost');
  const [detail] = useState(() => new TripDetail(id, opensEditing));
  const { record, netHistory, form, settings, drivers, isLoading, isWhole, isEditing, isSaving, deletion } =
    useWatched(detail);
  const [viewed, setViewed] = useState<string | null>(null);

  const isFocused = useScreenFocus();
  useOnFocus(() => {
    void detail.load();
    void detail.loadChanges();
    return detail.loads.stop;
  });
  useOnDataOutdated(() => detail.load());
  useOnNetworkBack(() => netHistory ?? detail.loadChanges());
  useKeptInput(['edited trip', id], detail, isEditing && record !== null, isSaving);

  const alert = useAlert();
  const askAndGoBack = async () => {
    if (!(isEditing && detail.hasChanges()) || (await askToLeave(alert))) back();
  };
  useBackButton(askAndGoBack);

  const leave = useEffectEvent(back);
  useEffect(() => {
    if (deletion !== 'done' || !isFocused) return;
    const timer = setTimeout(() => leave(), LEAVE_AFTER_MS);
    return () => clearTimeout(timer);
  }, [deletion, isFocused]);

  if (!record) {
    return (
      <Screen>
        <ScreenHeader title={TITLE} onBack={back} />
        {isLoading ? (
          <Loading />
        ) : isWhole ? (
          <EmptyState icon="car-side" title="记录不存在" />
        ) : (
          <LoadFailure onRetry={() => detail.load()} />
        )}
      </Screen>
    );
  }

  const actions: HeaderAction[] = isEditing
    ? [
        { label: '取消', color: colors.textSecondary, onPress: detail.handleCancelEdit },
        { label: '保存', busy: isSaving, onPress: detail.handleSave },
      ]
    : [{ label: '编辑', disabled: deletion !== null, onPress: detail.handleEnterEdit }];
  const note = !isEditing && record.updated_by ? '已编辑' : undefined;
  return (
    <Screen>
      <ScreenHeader title={TITLE} onBack={() => void askAndGoBack()} note={note} actions={actions} />
      <ScrollView contentContainerStyle={styles.cards}>
        {!isWhole && <StaleDataBanner inset onRetry={() => detail.load()} busy={isLoading} />}
        {isEditing ? (
          <TripEditor detail={detail} form={form} drivers={drivers} />
        ) : (
          <TripFacts trip={record} onView={setViewed} />
        )}
        <TripCostAndHistory trip={record} netHistory={netHistory} settings={settings} />
      </ScrollView>
      {!isEditing && (
        <SaveBar
          buttons={[
            {
              label: '删除记录',
              icon: 'trash-can',
              kind: 'outline',
              tone: 'danger',
              busy: deletion === 'running',
              disabled: deletion === 'done',
              onPress: detail.handleDelete,
            },
          ]}
        />
      )}
      {viewed !== null && <PlainViewer uri={viewed} onClose={() => setViewed(null)} />}
    </Screen>
  );
}

const styles = StyleSheet.create({ cards: { gap: space.m, padding: space.l } });
