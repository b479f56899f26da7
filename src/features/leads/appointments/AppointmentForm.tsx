import { useDeferredValue, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import { todayKey } from '@/core/lib/dateKeys';
import { useFocusLoad } from '@/core/navigation/useFocusLoad';
import { dismissKeyboard } from '@/platform/keyboard';
import { LoadFailure } from '@/records/base/answers/Unanswered';
import type { Lead } from '@/records/base/leadTypes';
import { useKeptInput } from '@/records/forms/keptInput';
import {
  CardDialog,
  Loading,
  PickerField,
  PickList,
  SearchBox,
  showAlert,
  showToast,
  space,
  TextField,
} from '@/ui';

import { leadName } from '../rules/nameAndStatus';
import { bookAppointment, loadPickerLeads, offeredLeads } from './agenda';
import { DatePickerModal } from './DatePickerModal';

export type FormStart = { lead: Lead | null; day: string };

type AppointmentFormProps = { start: FormStart; onSaved: () => void; onClose: () => void };

/** A new appointment. While its lead is being chosen, the list takes the place of the other fields and the buttons. */
export function AppointmentForm({ start, onSaved, onClose }: AppointmentFormProps) {
  const leads = useFocusLoad(loadPickerLeads, (error) =>
    console.error('[appointment] leads not read:', error),
  );
  const [initial] = useState({ ...start, time: '10:00', notes: '' });
  const [form, setForm] = useState(initial);
  const change = (changes: Partial<typeof form>) => setForm((before) => ({ ...before, ...changes }));
  const { lead, day, time, notes } = form;
  // Kept as a whole, since the next form may start with another day. A day that has passed isn't restored.
  const input = {
    current: () => ({ form: { entered: form === initial ? null : form }, baseline: { entered: null } }),
    edit: ({ entered }: { entered?: typeof form | null }) =>
      entered && setForm({ ...entered, day: entered.day < todayKey() ? start.day : entered.day }),
  };
  useKeptInput(['appointment', start.lead?.id ?? ''], input, true);
  const [choosing, setChoosing] = useState<'lead' | 'day' | null>(null);
  const isPicking = choosing === 'lead';

  const save = () => {
    if (!lead) return showAlert('提示', '请先选择要预约的客户');
    if (!day) return showAlert('提示', '请选择预约日期');
    return bookAppointment(lead, day, time, notes).then(
      () => {
        onClose();
        showToast({ kind: 'success', title: '预约已创建' });
        onSaved();
      },
      (error: unknown) => {
        console.error('[appointment] create failed:', error);
        showAlert('创建失败', '保存预约时出错，请重试');
      },
    );
  };

  const buttons = [
    { label: '取消', onPress: onClose },
    { label: '保存预约', onPress: save },
  ];
  const leadField = (
    <PickerField
      label="客户"
      icon={isPicking ? 'chevron-up' : 'chevron-down'}
      text={lead ? leadName(lead, '未命名客户') : ''}
      placeholder="点击选择客户"
      onPress={() => setChoosing(isPicking ? null : 'lead')}
    />
  );

  return (
    <>
      <CardDialog
        title="新建预约"
        onClose={onClose}
        onOutside={dismissKeyboard}
        ownScroll={isPicking}
        height={isPicking ? PICKING_HEIGHT : undefined}
        buttons={isPicking ? undefined : buttons}
      >
        {isPicking ? (
          <>
            <View style={styles.above}>{leadField}</View>
            {!leads.data && leads.hasFailed && !leads.running ? (
              <LoadFailure onRetry={leads.reload} />
            ) : (
              <LeadPicker
                leads={leads.data}
                chosen={lead}
                onChoose={(chosen) => {
                  change({ lead: chosen });
                  setChoosing(null);
                }}
              />
            )}
          </>
        ) : (
          <>
            {leadField}
            <PickerField
              label="预约日期"
              icon="calendar-days"
              text={day}
              onPress={() => setChoosing('day')}
            />
            <TextField
              label="预约时间"
              placeholder="例如 14:30，可留空"
              value={time}
              onChangeText={(text) => change({ time: text })}
            />
            <TextField
              label="备注"
              placeholder="见面地点、要谈的事…"
              lines={3}
              value={notes}
              onChangeText={(text) => change({ notes: text })}
            />
          </>
        )}
      </CardDialog>
      <DatePickerModal
        visible={choosing === 'day'}
        title="选择预约日期"
        value={day}
        onConfirm={(chosen) => {
          change({ day: chosen });
          setChoosing(null);
        }}
        onCancel={() => setChoosing(null)}
      />
    </>
  );
}

/** Fixed, so that the dialog doesn't shrink when a search leaves fewer rows. */
const PICKING_HEIGHT = 600;

type LeadPickerProps = {
  leads: readonly Lead[] | null;
  chosen: Lead | null;
  onChoose: (lead: Lead | null) => void;
};

function LeadPicker({ leads, chosen, onChoose }: LeadPickerProps) {
  const [search, setSearch] = useState('');
  const wanted = useDeferredValue(search);
  const offered = offeredLeads(leads ?? [], wanted);
  return (
    <>
      <View style={styles.above}>
        <SearchBox placeholder="搜索客户名称" value={search} onChange={setSearch} />
      </View>
      {leads ? (
        <PickList
          items={offered.map((lead) => ({
            value: String(lead.id),
            label: leadName(lead, '未命名客户'),
            detail: lead.phone,
          }))}
          selected={chosen ? [String(chosen.id)] : []}
          emptyText="没有匹配的客户"
          onChange={([id]) => onChoose(offered.find((lead) => String(lead.id) === id) ?? null)}
        />
      ) : (
        <Loading size="small" />
      )}
    </>
  );
}

const styles = StyleSheet.create({
  above: { paddingHorizontal: space.l, paddingBottom: space.s },
});
