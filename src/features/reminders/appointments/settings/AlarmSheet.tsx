import { View } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { BottomSheet, Button, ChipRow, colors, FieldLabel, Row, Section, SwitchRow, Text } from '@/ui';

import type { AlarmSettings } from './AlarmSettings';

function advanceText(minutes: number): string {
  if (minutes >= 1440) return `${Math.floor(minutes / 1440)}天`;
  return minutes >= 60 ? `${Math.floor(minutes / 60)}小时` : `${minutes}分钟`;
}

const ADVANCES = [15, 30, 60, 120, 1440].map((minutes) => ({
  value: String(minutes),
  label: advanceText(minutes),
}));

export function AlarmSheet({ alarms, onClose }: { alarms: AlarmSettings; onClose: () => void }) {
  const { isEnabled, advanceMinutes, scheduledCount } = useWatched(alarms);
  return (
    <BottomSheet title="通知设置" onClose={onClose}>
      <SwitchRow
        title="开启通知提醒"
        hint="在预约时间前发送通知提醒"
        value={isEnabled}
        onChange={alarms.toggle}
      />
      <View>
        <FieldLabel label="提前提醒时间" />
        <ChipRow
          fill
          options={ADVANCES}
          value={String(advanceMinutes)}
          onChange={(minutes) => void alarms.chooseAdvance(Number(minutes))}
        />
      </View>
      <Section title="通知状态">
        <Row label="已调度通知" value={`${scheduledCount} 条`} />
        <Row label="提前提醒" value={advanceText(advanceMinutes)} />
        <Row
          label="通知开关"
          value={isEnabled ? '已开启' : '已关闭'}
          tone={isEnabled ? 'success' : 'danger'}
        />
      </Section>
      <Button
        label="重新调度所有通知"
        icon="rotate"
        kind="soft"
        disabled={!isEnabled}
        onPress={alarms.rescheduleAll}
      />
      <Text variant="small" color={colors.textMuted}>
        {
          '提示：通知在 App 关闭后仍会正常发送。如未收到通知，请检查系统设置中的通知权限是否已开启。部分手机（如小米、华为）需要在系统设置中允许 App 后台运行。'
        }
      </Text>
    </BottomSheet>
  );
}
