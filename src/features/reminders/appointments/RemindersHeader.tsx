import { useState } from 'react';
import { StyleSheet } from 'react-native';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack, useSafeRouter } from '@/core/navigation/safeRouter';
import { Badge, CountBadge, hues, ScreenHeader, space, Touchable } from '@/ui';

import type { ReminderScreenState } from './createReminderScreen';
import { AlarmSheet } from './settings/AlarmSheet';

interface RemindersHeaderProps {
  screen: ReminderScreenState;
  isMonthView: boolean;
  onMonthView: (isMonthView: boolean) => void;
}

export function RemindersHeader({
  screen: { list, alarms, editor },
  isMonthView,
  onMonthView,
}: RemindersHeaderProps) {
  const router = useSafeRouter();
  const back = useNetBack('/');
  const { unread } = useWatched(list);
  const { scheduledCount } = useWatched(alarms);
  const [isSheetOpen, setSheetOpen] = useState(false);
  const openSheet = () => {
    setSheetOpen(true);
    void alarms.readBack();
  };

  const { primary, cyan } = hues;
  return (
    <>
      <ScreenHeader
        title="预约提醒"
        onBack={back}
        beside={
          <>
            <CountBadge count={unread} />
            {scheduledCount > 0 && (
              <Touchable
                aria-label={`已调度 ${scheduledCount} 条通知`}
                hitSlop={space.m}
                onPress={openSheet}
                style={styles.bell}
              >
                <Badge icon="bell" label={String(scheduledCount)} bg={primary.tint} text={primary.strong} />
              </Touchable>
            )}
          </>
        }
        actions={[
          { label: '通知设置', icon: 'gear', onPress: openSheet },
          { label: '遗忘提醒', icon: 'stopwatch', onPress: () => router.push('/forget-reminders') },
          {
            ...(isMonthView
              ? { label: '列表', icon: 'list', color: primary.strong }
              : { label: '日历', icon: 'calendar' }),
            onPress: () => onMonthView(!isMonthView),
          },
          {
            label: '线索预约',
            icon: 'calendar-days',
            color: cyan.strong,
            onPress: () => router.push('/outcall-appointment'),
          },
          { label: '新建', icon: 'circle-plus', color: primary.strong, onPress: editor.handleOpenNewModal },
        ]}
      />
      {isSheetOpen && <AlarmSheet alarms={alarms} onClose={() => setSheetOpen(false)} />}
    </>
  );
}

const styles = StyleSheet.create({ bell: { marginLeft: space.xs } });
