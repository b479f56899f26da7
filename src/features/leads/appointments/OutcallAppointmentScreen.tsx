import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { todayKey } from '@/core/lib/dateKeys';
import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { useBackOrCustomerList } from '@/core/navigation/customerListRoute';
import { useSafeRouter, useSafeSearchParams } from '@/core/navigation/safeRouter';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { FailureBanner, LoadFailure, StaleDataBanner } from '@/records/base/answers/Unanswered';
import type { Lead } from '@/records/base/leadTypes';
import { getLocalAppointments } from '@/records/leads';
import { presentId } from '@/records/queue';
import { useOnDataOutdated } from '@/records/upkeep/useOnDataOutdated';
import {
  Button,
  ChipRow,
  colors,
  EmptyState,
  Fab,
  fabClearance,
  fieldBox,
  FieldLabel,
  hues,
  Icon,
  ListCard,
  List,
  Loading,
  Screen,
  ScreenHeader,
  space,
  Text,
  Touchable,
  useScreenFocus,
} from '@/ui';

import {
  type AgendaFilter,
  type AgendaItem,
  filterAgenda,
  isReminderItem,
  loadPickerLeads,
  loadReminderItems,
} from './agenda';
import { AppointmentCard } from './AppointmentCard';
import { AppointmentForm, type FormStart } from './AppointmentForm';
import { DatePickerModal } from './DatePickerModal';

const SCOPES = [
  { value: 'all', label: '全部' },
  { value: 'self', label: '本人' },
] as const;

const STATUSES = [
  { value: 'all', label: '全部' },
  { value: 'pending', label: '待跟进' },
  { value: 'done', label: '已完成' },
] as const;

const sayFailed = (error: unknown) => console.error('[appointment] load failed:', error);

/** Returns the state of the appointment form. If the route names a lead, the form opens once by itself. */
function useForm() {
  const leadId = String(useSafeSearchParams<{ customerId: string }>().customerId ?? '');
  const [form, setForm] = useState<FormStart | null>(null);
  const [hasOpened, setOpened] = useState(false);
  const isFocused = useScreenFocus();
  useEffect(() => {
    if (!leadId || hasOpened || !isFocused) return;
    let isPast = false;
    const open = (leads: readonly Lead[]) => {
      const lead = leads.find(({ id }) => String(id) === presentId(leadId));
      if (!lead || isPast) return;
      setForm((present) => present ?? { lead, day: todayKey() });
      setOpened(true);
    };
    loadPickerLeads().then(open, sayFailed);
    return () => void (isPast = true);
  }, [leadId, hasOpened, isFocused]);
  return [form, setForm] as const;
}

/** Appointments with leads, and the reminders that have a day. */
export function OutcallAppointmentScreen() {
  const router = useSafeRouter();
  const back = useBackOrCustomerList();
  const own = useFocusLoad(getLocalAppointments, sayFailed);
  const reminders = useFocusLoad(loadReminderItems, sayFailed);
  const reload = () => {
    own.reload();
    reminders.reload();
  };
  useOnDataOutdated(reminders.reload);
  const [filter, setFilter] = useState<AgendaFilter>({ day: '', status: 'all', scope: 'all' });
  const [opened, setOpened] = useState<'menu' | 'day' | null>(null);
  const [form, setForm] = useForm();
  const items = filterAgenda([...(own.data ?? []), ...(reminders.data?.items ?? [])], filter);
  const isReading = !own.data || (!reminders.data && reminders.running !== null);
  const trouble = { inset: true, onRetry: reload, busy: reminders.running !== null };
  const { day } = filter;

  const applyFilter = (changes: Partial<AgendaFilter>) => {
    setFilter({ ...filter, ...changes });
    setOpened(null);
    reload();
  };
  const open = (item: AgendaItem) => {
    if (!isReminderItem(item)) router.push('/outcall-customer-detail', { id: item.customerId });
    else if (item.customerId) router.push('/customer-detail', { id: item.customerId });
  };

  const header = (
    <View style={styles.filters}>
      <View style={styles.line}>
        <Touchable
          onPress={() => setOpened('day')}
          aria-label={day || '全部日期'}
          style={[fieldBox, styles.day]}
        >
          <Icon name="calendar-days" color={hues.primary.bright} />
          <Text numberOfLines={1} style={styles.grow}>
            {day || '全部日期'}
          </Text>
          <Icon name={day ? 'circle-xmark' : 'chevron-down'} size={14} color={colors.disabled} />
        </Touchable>
        {!!day && <Button label="清除日期" kind="text" small onPress={() => applyFilter({ day: '' })} />}
        <Button
          label="筛选"
          icon={day ? undefined : 'sliders'}
          kind={filter.status === 'all' && filter.scope === 'all' ? 'outline' : 'filled'}
          small
          repeat
          onPress={() => setOpened(opened === 'menu' ? null : 'menu')}
        />
      </View>
      {opened === 'menu' && (
        <ListCard>
          <View>
            <FieldLabel label="查看范围" />
            <ChipRow options={SCOPES} value={filter.scope} onChange={(scope) => applyFilter({ scope })} />
          </View>
          <View>
            <FieldLabel label="预约状态" />
            <ChipRow
              options={STATUSES}
              value={filter.status}
              onChange={(status) => applyFilter({ status })}
            />
          </View>
        </ListCard>
      )}
      <Text color={colors.textSecondary}>
        {`${day === todayKey() ? '今日' : day}共 `}
        <Text strong color={hues.primary.strong}>
          {reminders.data ? items.length : UNKNOWN_FIGURE}
        </Text>
        {' 个预约'}
      </Text>
      {reminders.data && (!reminders.data.isWhole || reminders.hasFailed) && <StaleDataBanner {...trouble} />}
      {!reminders.data && reminders.hasFailed && items.length > 0 && <FailureBanner {...trouble} />}
    </View>
  );

  return (
    <Screen>
      <ScreenHeader title="预约管理" onBack={back} />
      <List
        data={items}
        keyExtractor={({ id }) => id}
        initialNumToRender={5}
        contentContainerStyle={styles.page}
        ListHeaderComponent={header}
        renderItem={({ item }) => <AppointmentCard item={item} onOpen={open} onChanged={reload} />}
        ListEmptyComponent={
          isReading ? null : reminders.data ? (
            <EmptyState icon="calendar-xmark" title="暂无预约记录" />
          ) : (
            <LoadFailure onRetry={reload} />
          )
        }
        ListFooterComponent={isReading ? <Loading /> : null}
      />
      <Fab icon="plus" label="新建预约" onPress={() => setForm({ lead: null, day: day || todayKey() })} />
      {form && <AppointmentForm start={form} onSaved={reload} onClose={() => setForm(null)} />}
      <DatePickerModal
        visible={opened === 'day'}
        title="选择预约日期"
        value={day}
        onConfirm={(chosen) => applyFilter({ day: chosen })}
        onCancel={() => setOpened(null)}
      />
    </Screen>
  );
}

const styles = StyleSheet.create({
  page: { flexGrow: 1, gap: space.m, padding: space.l, paddingBottom: fabClearance(1) },
  filters: { gap: space.s },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  day: { flex: 1, gap: space.s, paddingHorizontal: space.m },
  grow: { flex: 1 },
});
