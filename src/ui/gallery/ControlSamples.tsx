import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import {
  Banner,
  BarRow,
  Button,
  Chip,
  ChipRow,
  CycleChip,
  fixed,
  hues,
  IconButton,
  Pager,
  ProgressBar,
  Section,
  Segmented,
  showToast,
  space,
  StatTile,
  type ButtonKind,
} from '@/ui';

const kinds: ButtonKind[] = ['filled', 'outline', 'soft', 'text'];
const periods = [
  { value: 'today', label: '今日' },
  { value: 'tomorrow', label: '明日' },
  { value: 'week', label: '本周' },
  { value: 'month', label: '本月' },
];
const statuses = [
  { value: 'open', label: '待跟进', colors: { bg: '#DBEAFE', text: '#2563EB' }, dot: '#2563EB' },
  { value: 'warm', label: '有意向', colors: { bg: '#FEF9C3', text: '#CA8A04' }, dot: '#CA8A04' },
  { value: 'ours', label: '我方已签约', colors: { bg: '#DCFCE7', text: '#16A34A' }, dot: '#16A34A' },
];
const modes = [
  { value: 'fixed', label: '固定价' },
  { value: 'share', label: '分成' },
];
const visits = [
  { value: 'site', label: '实地拜访', icon: 'person-walking', color: fixed.green },
  { value: 'phone', label: '电话拜访', icon: 'phone', color: fixed.blue },
] as const;
const roles = [
  { value: '', label: '全部角色' },
  { value: 'admin', label: '管理员' },
  { value: 'sales', label: '业务员' },
];

export function ControlSamples() {
  const [period, setPeriod] = useState('today');
  const [chosen, setChosen] = useState(['warm']);
  const [mode, setMode] = useState('fixed');
  const [visit, setVisit] = useState<'site' | 'phone'>('site');
  const [role, setRole] = useState('');
  const [page, setPage] = useState(2);
  const [saves, setSaves] = useState(0);
  const save = async () => {
    await new Promise((done) => setTimeout(done, 1200));
    setSaves((count) => count + 1);
  };
  return (
    <>
      <Section title="按钮">
        <View style={styles.stack}>
          {kinds.map((kind) => (
            <View key={kind} style={styles.row}>
              <Button
                label="保存"
                kind={kind}
                grow
                onPress={() => showToast({ kind: 'success', title: '已保存' })}
              />
              <Button label="删除" kind={kind} grow tone="danger" icon="trash-can" onPress={() => {}} />
              <Button label="不可用" kind={kind} grow disabled />
            </View>
          ))}
          <Button label={`保存（${saves}）`} icon="check" onPress={save} />
          <View style={styles.row}>
            <Button label="拨打" small kind="soft" icon="phone" onPress={() => {}} />
            <Button
              label="导航"
              small
              kind="soft"
              tone="success"
              icon="diamond-turn-right"
              onPress={() => {}}
            />
            <Button label="处理中" small busy />
          </View>
          <View style={styles.row}>
            <IconButton icon="phone" label="拨打" kind="soft" tone="primary" onPress={() => {}} />
            <IconButton icon="copy" label="复制" onPress={() => {}} />
            <IconButton icon="location-crosshairs" label="定位" kind="floating" onPress={save} />
            <IconButton icon="trash-can" label="删除" tone="danger" disabled />
          </View>
        </View>
      </Section>
      <Section title="选择">
        <ChipRow options={periods} value={period} onChange={setPeriod} wrap={false} />
        <ChipRow multi options={statuses} value={chosen} onChange={setChosen} />
        <View style={styles.row}>
          <CycleChip options={roles} value={role} onChange={setRole} />
          <Chip label="大客户" selected />
          <Chip label="停用" disabled onPress={() => {}} />
        </View>
        <View style={styles.stack}>
          <Segmented options={modes} value={mode} onChange={setMode} />
          <Segmented options={visits} value={visit} onChange={setVisit} look="card" />
        </View>
      </Section>
      <Section title="提示条">
        <View style={styles.stack}>
          <Banner
            text="当前离线，新增内容将在联网后自动上传"
            tone="warning"
            action={{ label: '重试', onPress: save }}
          />
          <Banner text="有 3 张照片上传失败" tone="danger" onClose={() => {}} />
          <Banner text="长按卡片可以复制、分享或删除" />
        </View>
      </Section>
      <Section title="数字">
        <View style={styles.row}>
          <StatTile label="待跟进" value={42} color={fixed.blue} onPress={() => {}} />
          <StatTile label="累计签约" value={17} color={fixed.green} icon="handshake" />
          <StatTile label="里程" value="1286.5" />
        </View>
        <View style={styles.row}>
          <StatTile look="edge" label="今日拨打" value={36} color={hues.primary.bright} />
          <StatTile look="edge" label="接通率" value="58%" color={hues.success.bright} />
        </View>
        <BarRow label="有意向" count={24} percent={48} />
        <BarRow label="无意向" count={7} percent={14} color={hues.danger.bright} onPress={() => {}} />
        <ProgressBar value={0.7} label="下载" />
        <Pager
          page={page}
          pages={8}
          onGo={setPage}
          total="共 153 条记录"
          ends
          jump={{ placeholder: '页', label: '前往' }}
        />
      </Section>
    </>
  );
}

const styles = StyleSheet.create({
  stack: { gap: space.m, paddingVertical: space.s },
  row: { flexDirection: 'row', alignItems: 'center', flexWrap: 'wrap', gap: space.s },
});
