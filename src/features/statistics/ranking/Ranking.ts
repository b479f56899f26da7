import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { showToast } from '@/ui/feedback/toast';

import type { RankData } from './rankData';
import { correctionOf, gatesOf } from './rankGates';
import { probeFirstNonEmptyRankPeriod, RANK_PERIOD_LABEL, type RankPeriod } from './rankPeriods';
import { askRanking, NO_RANK_FILTER, type RankChoice, rankingPath } from './rankRequests';

interface RankingState {
  choice: RankChoice;
  data: RankData | null;
  running: 'load' | 'refresh' | null;
}

function firstChoice(): RankChoice {
  const end = new Date();
  const start = new Date(end.getFullYear(), end.getMonth(), 1);
  return { period: 'week', dim: 'user', ...NO_RANK_FILTER, start, end };
}

/** State of the ranking screen: the current choice and the answer to it. */
export class Ranking extends Watched<RankingState> {
  private readonly loads = newestLoad();
  /** Whether an empty first answer may switch to a period with data. Not once the user has picked a period. */
  private maySwitchPeriod = true;

  constructor() {
    super({ choice: firstChoice(), data: null, running: 'load' });
  }

  readonly close = (): void => this.loads.stop();

  readonly keepPeriod = (): void => void (this.maySwitchPeriod = false);

  readonly pickPeriod = (period: RankPeriod): Promise<void> => {
    this.keepPeriod();
    return this.choose({ period });
  };

  readonly choose = async (changes: Partial<RankChoice>): Promise<void> => {
    const { choice: before, data } = this.current();
    const wanted = { ...before, ...changes };
    const choice = { ...wanted, ...correctionOf(wanted, gatesOf(data)) };
    this.change({ choice });
    const isAnother = rankingPath(choice) !== rankingPath(before) || changes.end !== undefined;
    if (isAnother) await this.loadRanking();
  };

  /** Loads the ranking. Pull-to-refresh keeps the boards on screen and shows no toast when it fails. */
  readonly loadRanking = async (running: 'load' | 'refresh' = 'load'): Promise<void> => {
    const isNewest = this.loads.start();
    this.change({ running });
    const { data, msg } = await askRanking(this.current().choice).catch(() => ({
      data: null,
      msg: '网络异常，请检查后端服务',
    }));
    if (!isNewest()) return;
    this.change({ data, running: null });
    if (!data) {
      if (running === 'load') showToast({ kind: 'error', title: '加载失败', text: msg || '请稍后重试' });
      return;
    }
    const correction = correctionOf(this.current().choice, gatesOf(data));
    if (correction) await this.choose(correction);
    if (!isNewest() || !this.maySwitchPeriod) return;
    this.keepPeriod();
    if (!data.hasData) await this.switchPeriod(isNewest);
  };

  private async switchPeriod(isNewest: () => boolean): Promise<void> {
    this.change({ running: 'load' });
    const { choice } = this.current();
    const hit = await probeFirstNonEmptyRankPeriod(
      async (period) =>
        isNewest() ? (await askRanking({ ...choice, ...NO_RANK_FILTER, period })).data : null,
      choice.period,
    );
    if (!isNewest()) return;
    if (!hit) return this.change({ running: null });
    this.change({ data: hit.data });
    showToast({
      kind: 'info',
      title: `${RANK_PERIOD_LABEL[choice.period]}暂无新增数据`,
      text: `已自动切换到${RANK_PERIOD_LABEL[hit.period]}`,
    });
    await this.choose({ period: hit.period });
  }
}
