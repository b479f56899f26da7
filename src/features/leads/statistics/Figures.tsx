import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { BarRow, colors, radius, Section, space, StatTile, Text } from '@/ui';

import type { InitialLeadFilter } from '../rules/handOff';
import { OTHERS_LABEL, STATS_COLORS, type StatsDim, UNFILLED } from './dimensions';
import type { OutcallStats, OutcallStatsUser } from './outcallStats';
import { FOLLOWUP_LABELS } from './report';

const { primary, green, red, orange, teal, amber, gray, blue } = STATS_COLORS;

interface FiguresProps {
  /** Null when they are not known. */
  stats: OutcallStats | null;
  /** Called when a figure is pressed, with the filter for its leads. */
  onOpen: (filter: InitialLeadFilter) => unknown;
}

/** The sections of the lead statistics, one below the other. */
export function Figures({ stats, onOpen }: FiguresProps) {
  const entryTile = (entry: string, color: string) => (
    <StatTile
      look="headline"
      label={entry}
      value={stats ? (stats.entry.find(({ label }) => label === entry)?.count ?? 0) : UNKNOWN_FIGURE}
      color={color}
      onPress={() => onOpen({ entry })}
    />
  );
  const workTile = (figure: keyof OutcallStats['followups'], color: string, onPress?: () => unknown) => (
    <StatTile
      look="edge"
      label={FOLLOWUP_LABELS[figure]}
      value={stats?.followups[figure] ?? UNKNOWN_FIGURE}
      color={color}
      onPress={onPress}
    />
  );
  return (
    <>
      <Text variant="emphasis" role="heading">
        总览
      </Text>
      <View style={styles.headlines}>
        <StatTile
          look="headline"
          label="线索客户"
          value={stats?.total ?? UNKNOWN_FIGURE}
          color={primary}
          onPress={() => onOpen({})}
        />
        {entryTile('已入市', green)}
        {entryTile('未入市', red)}
        {entryTile('未续约合同', orange)}
      </View>
      {stats && (
        <>
          <Bars
            title="入市状态分布"
            rows={stats.entry}
            staysEmpty
            onOpen={(label) => onOpen({ entry: label === UNFILLED ? '' : label })}
          />
          <Bars title="客户状态分布" rows={stats.status} staysEmpty onOpen={(status) => onOpen({ status })} />
          <Bars title="跟进标签分布" rows={stats.tags} onOpen={(tag) => onOpen({ tag })} />
        </>
      )}
      <Section
        title={`跟进工作 · ${stats?.hasAllFollowups === false ? '本机' : '共'} ${stats?.followups.total ?? UNKNOWN_FIGURE} 条`}
      >
        <View style={styles.tiles}>
          {workTile('phone', blue)}
          {workTile('wechat', green)}
          {workTile('onsite', teal)}
        </View>
        <View style={styles.tiles}>
          {workTile('failed', gray)}
          {workTile('dueToday', amber)}
          {workTile('overdue', red, () => onOpen({ overdue: true }))}
        </View>
      </Section>
      {stats && (
        <>
          <Bars title="所属地区 TOP" rows={stats.regions} hasRest onOpen={(region) => onOpen({ region })} />
          <Bars title="供电所 TOP" rows={stats.stations} hasRest onOpen={(power) => onOpen({ power })} />
          <Bars title="电量区间分布（月电量 · 共多少家）" rows={stats.usage} />
          <Bars title="价格分布（元/kWh）" rows={stats.price} />
          <Salespeople users={stats.users} />
        </>
      )}
    </>
  );
}

interface BarsProps {
  title: string;
  rows: readonly StatsDim[];
  /** Shows the section even without rows, with a note that there are none. */
  staysEmpty?: boolean;
  /** The last row may combine many values, and then can't be pressed. */
  hasRest?: boolean;
  onOpen?: (label: string) => unknown;
}

/** Minimum length in percent, so that even a count of 0 shows its colour. */
const SHORTEST_BAR = 2;

function Bars({ title, rows, staysEmpty, hasRest, onOpen }: BarsProps) {
  if (rows.length === 0 && !staysEmpty) return null;
  return (
    <Section title={title}>
      <View style={styles.bars}>
        {rows.map(({ label, count, pct, color }, index) => (
          <BarRow
            key={index}
            label={label}
            count={count}
            percent={Math.max(pct, SHORTEST_BAR)}
            percentText={`· ${pct}%`}
            color={color}
            onPress={onOpen && !(hasRest && label === OTHERS_LABEL) ? () => onOpen(label) : undefined}
          />
        ))}
        {rows.length === 0 && <Empty />}
      </View>
    </Section>
  );
}

function Empty() {
  return (
    <Text color={colors.textMuted} align="center" style={styles.empty}>
      暂无数据
    </Text>
  );
}

const COLUMNS = ['客户', '已入市', '有意向', '电话', '实地', '入市率'];
const GOOD_RATE = 50;

function Salespeople({ users }: { users: readonly OutcallStatsUser[] }) {
  return (
    <Section title={`业务员明细（${users.length}）`}>
      {users.length === 0 ? (
        <Empty />
      ) : (
        <View role="table" style={styles.table}>
          <View role="row" style={styles.line}>
            <Text variant="caption" color={colors.textMuted} style={styles.name}>
              业务员
            </Text>
            {COLUMNS.map((title) => (
              <Cell key={title} text={title} color={colors.textMuted} />
            ))}
          </View>
          {users.map(({ key, name, total, marketed, interested, phone, onsite, rate }, index) => (
            <View key={key} role="row" style={[styles.line, index % 2 === 1 && styles.shaded]}>
              <Text variant="badge" numberOfLines={1} style={styles.name}>
                {name}
              </Text>
              <Cell text={total} />
              <Cell text={marketed} color={green} />
              <Cell text={interested} color={blue} />
              <Cell text={phone ?? UNKNOWN_FIGURE} />
              <Cell text={onsite ?? UNKNOWN_FIGURE} />
              <Cell text={`${rate}%`} color={rate >= GOOD_RATE ? green : red} strong />
            </View>
          ))}
        </View>
      )}
    </Section>
  );
}

/** Ignores the system's font size: otherwise the seven columns wouldn't fit on a narrow phone. */
function Cell({ text, color, strong }: { text: string | number; color?: string; strong?: boolean }) {
  return (
    <Text
      variant="caption"
      color={color}
      strong={strong}
      align="center"
      maxFontSizeMultiplier={1}
      style={styles.cell}
    >
      {text}
    </Text>
  );
}

const styles = StyleSheet.create({
  headlines: { flexDirection: 'row', gap: 6 },
  tiles: { flexDirection: 'row', gap: space.s, paddingBottom: space.s },
  bars: { gap: space.xs, paddingBottom: space.s },
  empty: { padding: space.l },
  table: { marginHorizontal: -space.s },
  line: { flexDirection: 'row', alignItems: 'center', minHeight: 36, borderRadius: radius.badge },
  shaded: { backgroundColor: colors.pressed },
  name: { flex: 1.4, paddingLeft: space.s },
  cell: { flex: 1 },
});
