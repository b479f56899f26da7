import { StyleSheet, View } from 'react-native';

import { useSafeRouter } from '@/core/navigation/safeRouter';
import { Badge, Button, CountBadge, hues, Section, space } from '@/ui';

const PERIODS = { today: '今日', tomorrow: '明日', week: '本周', month: '本月' };

export function RemindersCard({ unreadCount, dueToday }: { unreadCount: number; dueToday: number }) {
  const router = useSafeRouter();
  const counts = (
    <View style={styles.row}>
      <CountBadge count={unreadCount} />
      {dueToday > 0 && <Badge label={`${dueToday}条`} bg={hues.orange.tint} text={hues.orange.strong} />}
    </View>
  );
  return (
    <Section title="预约提醒" icon="bell" right={counts}>
      <View style={[styles.row, styles.buttons]}>
        {Object.entries(PERIODS).map(([period, label]) => (
          <Button
            key={period}
            label={label}
            kind="soft"
            small
            grow
            onPress={() => router.push('/reminders', { period })}
          />
        ))}
      </View>
    </Section>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  buttons: { paddingTop: space.xs, paddingBottom: space.s },
});
