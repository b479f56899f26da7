import { StyleSheet, View } from 'react-native';

import { UNKNOWN_FIGURE } from '@/core/lib/figures';
import { getStatsTileColor } from '@/records/vocabulary/statusColors';
import { colors, IconButton, type IconName, Section, space, StatTile, Text } from '@/ui';

import { STATUS_PERIODS, type StatusPeriod } from '../../counting/periods';
import {
  COUNTED_STATUSES,
  STATUS_KEYS,
  type StatusKey,
  type StatusStats,
  statusTotal,
} from '../../counting/statusStats';
import { PeriodChip } from '../../PeriodChip';

const ICONS: Record<StatusKey, IconName> = {
  pending: 'clock',
  signed: 'handshake',
  competitor: 'file-signature',
  interested: 'lightbulb',
  notInterested: 'circle-xmark',
  expired: 'calendar-xmark',
};

const ROWS = [STATUS_KEYS.slice(0, 3), STATUS_KEYS.slice(3)];

interface StatusCardProps {
  stats: StatusStats | null;
  signedThisPeriod: number;
  period: StatusPeriod;
  onPeriod: (period: StatusPeriod) => void;
  isRefreshing: boolean;
  onRefresh: () => void;
  onStatus: (key: StatusKey) => unknown;
}

/** Number of customers in each status. */
export function StatusCard({
  stats,
  signedThisPeriod,
  period,
  onPeriod,
  onStatus,
  ...refresh
}: StatusCardProps) {
  const signedLabel = `${period === 'all' ? '累计' : STATUS_PERIODS[period]}签约`;
  const total = stats ? statusTotal(stats) : UNKNOWN_FIGURE;
  const tile = (key: StatusKey) => {
    const [status] = COUNTED_STATUSES[key];
    return (
      <StatTile
        key={key}
        icon={ICONS[key]}
        color={getStatsTileColor(status)}
        label={key === 'signed' ? signedLabel : status}
        value={!stats ? UNKNOWN_FIGURE : key === 'signed' ? signedThisPeriod : stats[key]}
        onPress={() => onStatus(key)}
      />
    );
  };
  return (
    <Section>
      <View style={styles.head}>
        <View style={styles.title}>
          <Text variant="emphasis" role="heading">
            客户状态分布
          </Text>
          <Text variant="small" color={colors.textMuted}>{`共 ${total} 个客户`}</Text>
        </View>
        <PeriodChip labels={STATUS_PERIODS} value={period} onChange={onPeriod} />
        <IconButton
          icon="rotate"
          label="刷新"
          tone="primary"
          busy={refresh.isRefreshing}
          onPress={refresh.onRefresh}
        />
      </View>
      {ROWS.map((keys) => (
        <View key={keys[0]} style={styles.tiles}>
          {keys.map(tile)}
        </View>
      ))}
    </Section>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', gap: space.xs, marginRight: -space.s },
  title: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: space.s },
  tiles: { flexDirection: 'row', marginHorizontal: -space.m },
});
