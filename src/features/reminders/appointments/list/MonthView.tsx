import { StyleSheet, View } from 'react-native';

import { todayKey } from '@/core/lib/dateKeys';
import { colors, Dot, fixed, hues, IconButton, radius, Section, space, Text, Touchable } from '@/ui';

import type { Appointment } from './agenda';
import { monthFrom, monthGrid, WEEKDAY_NAMES } from './monthGrid';

interface MonthViewProps {
  month: Date;
  onMonth: (month: Date) => void;
  chosenDay: string | null;
  onDay: (day: string | null) => void;
  rows: readonly Appointment[];
}

function countsByDay(rows: readonly Appointment[]): Map<string, number> {
  const counts = new Map<string, number>();
  for (const { day } of rows) counts.set(day, (counts.get(day) ?? 0) + 1);
  return counts;
}

/** Calendar month with the number of appointments on each day, and the heading for the selected day. */
export function MonthView({ month, onMonth, chosenDay, onDay, rows }: MonthViewProps) {
  const counts = countsByDay(rows);
  const today = todayKey();
  return (
    <>
      <Section>
        <View style={styles.row}>
          <IconButton icon="chevron-left" label="上个月" onPress={() => onMonth(monthFrom(month, -1))} />
          <Text variant="emphasis" align="center" style={styles.share}>
            {`${month.getFullYear()} 年 ${month.getMonth() + 1} 月`}
          </Text>
          <IconButton icon="chevron-right" label="下个月" onPress={() => onMonth(monthFrom(month, 1))} />
        </View>
        <View style={[styles.row, styles.weekdays]}>
          {WEEKDAY_NAMES.map((name) => (
            <Text key={name} variant="small" color={colors.textMuted} align="center" style={styles.share}>
              {name}
            </Text>
          ))}
        </View>
        {monthGrid(month).map((week, index) => (
          <View key={index} style={styles.row}>
            {week.map((day, weekday) =>
              day ? (
                <Day
                  key={weekday}
                  day={day}
                  count={counts.get(day) ?? 0}
                  isToday={day === today}
                  isChosen={day === chosenDay}
                  onDay={onDay}
                />
              ) : (
                <View key={weekday} style={styles.share} />
              ),
            )}
          </View>
        ))}
        <View style={styles.legend}>
          <Dot color={fixed.calendarDay} size={MARK} />
          <Text variant="small" color={colors.textMuted} style={styles.meaning}>
            当天有预约
          </Text>
          <View style={[styles.mark, styles.today]} />
          <Text variant="small" color={colors.textMuted}>
            今天
          </Text>
        </View>
      </Section>
      <Text variant="emphasis" color={colors.textSecondary}>
        {chosenDay ? `${chosenDay} 的预约（${counts.get(chosenDay) ?? 0}）` : '点击日期查看当天预约'}
      </Text>
    </>
  );
}

interface DayProps extends Pick<MonthViewProps, 'onDay'> {
  day: string;
  count: number;
  isToday: boolean;
  isChosen: boolean;
}

function Day({ day, count, isToday, isChosen, onDay }: DayProps) {
  const isBusy = count > 0;
  const ink = isBusy ? colors.onStrong : isToday ? fixed.blue : colors.textSecondary;
  return (
    <Touchable
      repeat
      aria-label={day}
      aria-pressed={isChosen}
      onPress={() => onDay(isChosen ? null : day)}
      style={styles.cell}
    >
      <View style={[styles.ring, isToday && styles.today, isChosen && styles.chosen]}>
        <View style={[styles.disc, isBusy && styles.busy]}>
          <Text color={ink} strong={isBusy} maxFontSizeMultiplier={1}>
            {Number(day.slice(8))}
          </Text>
        </View>
      </View>
      {isBusy && (
        <Text variant="count" color={hues.success.strong}>
          {count}
        </Text>
      )}
    </Touchable>
  );
}

const DISC = 28;
/** Larger than the disc, so that the ring is visible around a green one. */
const RING = 36;
const MARK = 12;

const styles = StyleSheet.create({
  row: { flexDirection: 'row' },
  share: { flex: 1, alignSelf: 'center' },
  weekdays: { paddingBottom: space.s },
  cell: { flex: 1, alignItems: 'center', minHeight: RING + space.l },
  ring: {
    width: RING,
    height: RING,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disc: {
    width: DISC,
    height: DISC,
    borderRadius: radius.pill,
    alignItems: 'center',
    justifyContent: 'center',
  },
  busy: { backgroundColor: fixed.calendarDay },
  today: { borderWidth: 1.5, borderColor: fixed.blue },
  chosen: { borderWidth: 3, borderColor: fixed.calendarChosen },
  legend: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.xs,
    paddingVertical: space.xs,
  },
  meaning: { marginRight: space.m },
  mark: { width: MARK, height: MARK, borderRadius: radius.pill },
});
