import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import { labelsFrom } from '@/core/session/roles';
import { Badge, Banner, colors, EmptyState, ListCard, taskStatusColors, Text } from '@/ui';

import { ListScreen } from '../parts/ListScreen';
import { Detail, Line } from '../parts/pieces';
import { usePull } from '../parts/usePull';
import { GroupHistory, type GroupHistoryItem } from './GroupHistory';
import { momentOrDash } from './logLines';

const changeLabel = labelsFrom(
  { join: '加入', transfer: '调入', leave: '移出', team_change: '团队变更' },
  '变更',
);
const PAST = { bg: '#F1F5F9', text: '#475569' };

export function NetworkGroupHistoryScreen() {
  const back = useNetBack('/network/account');
  const [history] = useState(() => new GroupHistory());
  const { items, ruleText } = useWatched(history);
  const pull = usePull(history.load);
  useEffect(() => void history.load(), [history]);

  return (
    <ListScreen
      header={{ title: '小组变更记录', onBack: back }}
      top={!!ruleText && <Banner tone="primary" text={ruleText} />}
      items={items}
      card={(period) => <PeriodCard period={period} />}
      source={history}
      empty={<EmptyState icon="users" title="暂无小组变更记录" />}
      refresh={items.length > 0 ? pull : undefined}
    />
  );
}

function PeriodCard({ period }: { period: GroupHistoryItem }) {
  const { changeType, current, teamName, groupName, note, validUntil } = period;
  return (
    <ListCard>
      <Line apart>
        <Badge
          label={changeLabel(changeType) + (current ? ' · 当前' : '')}
          {...(current ? taskStatusColors.done : PAST)}
        />
        <Detail color={colors.textMuted}>{momentOrDash(period.validFrom)}</Detail>
      </Line>
      <Text>{(teamName ? `团队：${teamName}\u3000` : '') + (groupName ? `小组：${groupName}` : '')}</Text>
      {!!note && <Detail>{note}</Detail>}
      <Detail>{`当时小组人数：${period.memberCount || '-'} 人`}</Detail>
      {!!validUntil && <Detail color={colors.textMuted}>{`结束：${momentOrDash(validUntil)}`}</Detail>}
    </ListCard>
  );
}
