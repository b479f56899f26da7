import { useEffect, useState } from 'react';

import { useWatched } from '@/core/lib/Watched';
import { useNetBack } from '@/core/navigation/safeRouter';
import { Badge, CycleChip, decisionColors, EmptyState, ListCard } from '@/ui';

import { PagedList } from '../backend/lists';
import { ListScreen } from '../parts/ListScreen';
import { Detail, Line, TitleLine, TopBar } from '../parts/pieces';
import { type LoginLog, logLines, resultLabel } from './logLines';

const PAGE_SIZE = 30;
const RESULTS = ['', 'success', 'fail'].map((value) => ({ value, label: resultLabel(value) || '全部结果' }));

export function NetworkLoginLogsScreen() {
  const back = useNetBack('/network/account');
  const [logs] = useState(() => new PagedList<LoginLog>('/api/v1/logs/offline-login', PAGE_SIZE));
  const { items, page, pages } = useWatched(logs);
  const [result, setResult] = useState('');
  useEffect(() => void logs.filter({ result }), [logs, result]);

  return (
    <ListScreen
      header={{ title: '登录日志', onBack: back }}
      top={
        <TopBar>
          <Line>
            <Detail grow>仅显示本人登录记录</Detail>
            <CycleChip options={RESULTS} value={result} onChange={setResult} />
          </Line>
        </TopBar>
      }
      items={items}
      card={(log) => <LogCard log={log} />}
      source={logs}
      empty={<EmptyState icon="clock-rotate-left" title="暂无日志" />}
      paging={{ page, pages, onGo: logs.load }}
    />
  );
}

function LogCard({ log }: { log: LoginLog }) {
  return (
    <ListCard>
      <TitleLine title={log.username}>
        <Badge label={resultLabel(log.result)} {...decisionColors[log.result === 'success' ? 'yes' : 'no']} />
      </TitleLine>
      {logLines(log).map((line) => (
        <Detail key={line}>{line}</Detail>
      ))}
    </ListCard>
  );
}
