import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  ActionSheet,
  BottomSheetDatePicker,
  Button,
  CustomDropdown,
  PickerField,
  Section,
  showToast,
  space,
  type DropdownOption,
} from '@/ui';

const statuses: DropdownOption[] = [
  { value: '', label: '全部状态', icon: 'layer-group' },
  { value: '待跟进', label: '待跟进', color: '#2563EB' },
  { value: '有意向', label: '有意向', color: '#CA8A04' },
  { value: '我方已签约', label: '我方已签约', color: '#16A34A' },
  { value: '竞品已签约', label: '竞品已签约', color: '#DC2626' },
  { value: '无意向', label: '无意向', color: '#6B7280' },
];
const usages: DropdownOption[] = ['请选择电量', '10万度以下', '10-50万度', '50-100万度', '100万度以上'].map(
  (label, index) => ({ value: index ? label : '', label, icon: index ? 'bolt' : undefined }),
);
const people: DropdownOption[] = Array.from({ length: 60 }, (_, index) => ({
  value: String(index),
  label: `${'王李张刘陈杨'[index % 6]}${'磊娜伟芳强敏'[Math.floor(index / 6) % 6]}${index}`,
}));

type Range = { start?: Date; end?: Date };

const dayOf = (date?: Date) => date && `${date.getMonth() + 1}月${date.getDate()}日`;

export function PickerSamples() {
  const [status, setStatus] = useState('');
  const [usage, setUsage] = useState('');
  const [person, setPerson] = useState<string>();
  const [isSheetOpen, setSheetOpen] = useState(false);
  const [asking, setAsking] = useState<'start' | 'end' | 'time' | null>(null);
  const [range, setRange] = useState<Range>({});
  const [time, setTime] = useState<Date>();

  const answer = (chosen: Date) => {
    if (asking === 'start') {
      setRange({ start: chosen });
      setAsking('end');
      return;
    }
    if (asking === 'end') setRange({ ...range, end: chosen });
    else setTime(chosen);
    setAsking(null);
  };
  return (
    <>
      <View style={styles.bar}>
        {['状态', '用量', '人员'].map((name, index) => (
          <CustomDropdown
            key={name}
            compact
            options={[statuses, usages, people][index]!}
            value={[status, usage, person][index]}
            onValueChange={[setStatus, setUsage, setPerson][index]!}
            searchable={index === 2}
            containerStyle={styles.filter}
          />
        ))}
      </View>
      <Section title="下拉选择" icon="list">
        <CustomDropdown
          label="客户状态"
          required
          options={statuses}
          value={status}
          onValueChange={setStatus}
        />
        <CustomDropdown
          label="负责人"
          icon="user"
          options={people}
          value={person}
          onValueChange={setPerson}
          searchable
          searchPlaceholder="搜索姓名"
        />
      </Section>
      <Section title="日期和操作" icon="calendar-days">
        <View style={styles.stack}>
          <PickerField
            label="时间范围"
            icon="calendar-days"
            text={range.start && `${dayOf(range.start)} 至 ${dayOf(range.end) ?? '…'}`}
            onPress={() => setAsking('start')}
          />
          <PickerField
            label="时间"
            icon="clock"
            text={time && `${time.getHours()}点${time.getMinutes()}分`}
            onPress={() => setAsking('time')}
          />
          <PickerField label="录入人" icon="user" text="王磊" locked onPress={() => {}} />
          <Button label="长按菜单" kind="soft" onPress={() => setSheetOpen(true)} />
        </View>
      </Section>
      <CustomDropdown label="月用电量" options={usages} value={usage} onValueChange={setUsage} />
      <BottomSheetDatePicker
        visible={asking !== null}
        mode={asking === 'time' ? 'time' : 'date'}
        value={(asking === 'time' ? time : range.start) ?? new Date()}
        minimumDate={asking === 'end' ? range.start : undefined}
        onConfirm={answer}
        onCancel={() => setAsking(null)}
      />
      <ActionSheet
        visible={isSheetOpen}
        title="喀什某某酒店"
        subtitle="疏勒县某某路 1 号"
        items={[
          { key: 'call', label: '拨打电话', icon: 'phone', hint: '13800138000' },
          { key: 'route', label: '导航', icon: 'diamond-turn-right', color: '#15803D' },
          { key: 'copy', label: '复制信息', icon: 'copy' },
          { key: 'delete', label: '删除', icon: 'trash-can', danger: true },
        ]}
        onSelect={(key) => showToast({ kind: 'info', title: key })}
        onClose={() => setSheetOpen(false)}
      />
    </>
  );
}

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', gap: space.s },
  filter: { flex: 1, marginBottom: 0 },
  stack: { gap: space.l, paddingVertical: space.s },
});
