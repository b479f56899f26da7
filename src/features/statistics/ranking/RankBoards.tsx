import { type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';

import {
  Badge,
  BarRow,
  ChipRow,
  colors,
  hues,
  MIN_TOUCH_SIZE,
  Section,
  space,
  StatTile,
  Text,
  Touchable,
} from '@/ui';

import type { RankData, RankRow, RankStatusRow } from './rankData';
import { PERIOD_OPTIONS, type RankPeriod } from './rankPeriods';

const MEDALS = ['🥇', '🥈', '🥉'];
const SHORTEST_STATUS_BAR = 2;

const RULES =
  '本榜只统计**正式客户**（排行榜里不再统计线索客户）； 周期内新建的正式客户成榜，已删除的不计；线索客户相关榜单已隐藏但功能保留。 ' +
  '团队 / 小组维度按客户归属聚合，跟进记录按记录人所属团队 / 小组归属； 「本周」自周一起算，「本月 / 上月」按自然月。 ' +
  '排序：主指标降序 → 次指标降序 → 名称升序。 转化榜：正式客户转化率＝已签约正式 ÷ 新增正式客户。 ' +
  '筛选：所属团队 / 所属小组 / 搜索人员 三者可叠加（人员筛选精确到某一个人）。';

interface RankBoardsProps {
  data: RankData;
  period: RankPeriod;
  onPeriod: (period: RankPeriod) => void;
}

/** Shows the boards of an answer, or suggests other periods when it is empty. */
export function RankBoards({ data, period, onPeriod }: RankBoardsProps) {
  const { label, range, dimLabel } = data.period;
  return (
    <>
      <View style={styles.range}>
        <Text variant="small" color={colors.textMuted}>{`统计区间 ${range} · 按${dimLabel}排名`}</Text>
        {!!data.viewScope.label && (
          <Badge
            label={`可见范围：${data.viewScope.label}`}
            bg={hues.primary.tint}
            text={hues.primary.strong}
          />
        )}
      </View>
      {data.hasData ? (
        <Panels data={data} />
      ) : (
        <Section title={`${label}暂无新增数据`} icon="trophy" iconColor={colors.disabled}>
          <Text color={colors.textSecondary}>{`${range} 内没有新增正式客户 / 跟进记录。`}</Text>
          <Text variant="small" color={colors.textMuted} style={styles.heading}>
            换个周期看看：
          </Text>
          <ChipRow
            fill
            options={PERIOD_OPTIONS.filter(({ value }) => value !== period)}
            value={null}
            onChange={onPeriod}
          />
        </Section>
      )}
    </>
  );
}

function Panels({ data }: { data: RankData }) {
  const { totals, period, byStatus, byConversion } = data;
  const empty = `${period.label}暂无数据`;
  return (
    <>
      <Section>
        <View style={styles.totals}>
          <Total
            label={`正式客户新增（${period.label}）`}
            value={totals.formal}
            color={hues.primary.strong}
          />
          <Total label="正式客户跟进记录" value={totals.followups} color={hues.success.strong} />
        </View>
      </Section>
      <Panel title="正式客户新增榜" subtitle="只看正式客户（已删除不计）" empty={empty}>
        {renderBoard(data.byFormal, 'formal', hues.primary.bright)}
      </Panel>
      <Panel title="按业务状态排行" subtitle="周期内新增客户按状态分组" heading="正式客户" empty={empty}>
        {renderStatusBoard(byStatus)}
      </Panel>
      <Panel title="跟进记录榜" subtitle="只看正式客户" heading="正式客户跟进" empty={empty}>
        {renderBoard(data.byFollowups, 'followups', hues.success.bright)}
      </Panel>
      {byConversion.length > 0 && (
        <Panel title="客户转化榜" subtitle="只看正式客户" heading="正式客户转化" empty={empty}>
          {byConversion.map(({ name, sub, formal, signed, conversion }, index) => {
            const rate = `${conversion.toFixed(1)}%`;
            return (
              <Place
                key={index}
                mark={medal(index)}
                lines={[`新增正式 ${formal} · 已签约 ${signed} · 转化 ${rate}`, sub]}
              >
                <BarRow
                  label={name}
                  count={rate}
                  percent={conversion}
                  percentText=""
                  color={hues.warning.bright}
                />
              </Place>
            );
          })}
        </Panel>
      )}
    </>
  );
}

/** Tile whose width follows the length of its label. */
const Total = (tile: { label: string; value: number; color: string }) => (
  <View style={{ flex: tile.label.length }}>
    <StatTile {...tile} />
  </View>
);

const medal = (index: number): string => MEDALS[index] ?? String(index + 1);

function renderBoard(rows: RankRow[], figure: 'formal' | 'followups', color: string) {
  const largest = Math.max(1, ...rows.map((row) => row[figure]));
  return rows.map((row, index) => (
    <Place key={index} mark={medal(index)} lines={[row.sub]}>
      <BarRow
        label={row.name.trim() || '未填写姓名'}
        count={row[figure]}
        percent={(row[figure] / largest) * 100}
        percentText=""
        color={color}
      />
    </Place>
  ));
}

function renderStatusBoard(rows: RankStatusRow[]) {
  return rows.map(({ rank, status, count, percent }, index) => (
    <Place key={index} mark={rank}>
      <BarRow
        label={status}
        count={count}
        percent={Math.max(SHORTEST_STATUS_BAR, percent)}
        percentText={`${percent}%`}
        color={hues.purple.bright}
      />
    </Place>
  ));
}

interface PanelProps {
  title: string;
  subtitle: string;
  heading?: string;
  empty: string;
  children: ReactNode[];
}

function Panel({ title, subtitle, heading, empty, children }: PanelProps) {
  return (
    <Section title={`🏆 ${title}`}>
      <Text variant="small" color={colors.textMuted}>
        {subtitle}
      </Text>
      {!!heading && (
        <Text strong color={colors.textSecondary} style={styles.heading}>
          {heading}
        </Text>
      )}
      {children.length > 0 ? (
        children
      ) : (
        <Text color={colors.textMuted} align="center" style={styles.empty}>
          {empty}
        </Text>
      )}
    </Section>
  );
}

function Place({ mark, lines = [], children }: { mark: string; lines?: string[]; children: ReactNode }) {
  return (
    <View style={styles.place}>
      <Text
        variant={MEDALS.includes(mark) ? 'heading' : 'emphasis'}
        color={colors.textMuted}
        align="center"
        style={styles.mark}
      >
        {mark}
      </Text>
      <View style={styles.bar}>
        {children}
        {lines.filter(Boolean).map((line) => (
          <Text key={line} variant="small" color={colors.textMuted}>
            {line}
          </Text>
        ))}
      </View>
    </View>
  );
}

export function RulesNote({ isShown }: { isShown: boolean }) {
  const [isOpen, setOpen] = useState(false);
  if (!isShown) return null;
  return (
    <View>
      <Touchable repeat aria-expanded={isOpen} onPress={() => setOpen(!isOpen)} style={styles.toggle}>
        <Text
          variant="small"
          color={hues.primary.strong}
        >{`${isOpen ? '▾' : '▸'} 统计口径与排名规则说明`}</Text>
      </Touchable>
      {isOpen && (
        <Text variant="small" color={colors.textSecondary}>
          {RULES}
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  range: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: space.s,
  },
  totals: { flexDirection: 'row' },
  heading: { marginTop: space.s },
  empty: { padding: space.l },
  place: { flexDirection: 'row', alignItems: 'center', gap: space.s, paddingVertical: space.xs },
  mark: { minWidth: space.xxl },
  bar: { flex: 1 },
  toggle: { minHeight: MIN_TOUCH_SIZE, justifyContent: 'center' },
});
