import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { tellReadFailure } from '@/features/maps';
import { readLeadList } from '@/records/leads';

import { readVisibleFollowups } from '../history/visibleFollowups';
import { type HandedLeadFilter, handLeadFilter } from '../rules/handOff';
import { computeOutcallStats, EMPTY_STATS, type OutcallStats } from './outcallStats';
import { RANGE_LABELS, type RangeKey, rangeLabel, resolveStatsRange } from './ranges';
import { shareReport } from './report';

export interface RangeChoice {
  rangeKey: RangeKey;
  /** Day keys; they stay while another range is chosen. */
  customStart: string;
  customEnd: string;
}

interface StatisticsState extends RangeChoice {
  isLoading: boolean;
  figures: OutcallStats;
  /** Of the range that the figures were counted for: another may be chosen by now. */
  figuresLabel: string;
}

/** One opening of the lead statistics. */
export class LeadStatistics extends Watched<StatisticsState> {
  private readonly runs = newestLoad();

  constructor() {
    super({
      rangeKey: 'all',
      customStart: '',
      customEnd: '',
      isLoading: true,
      figures: EMPTY_STATS,
      figuresLabel: RANGE_LABELS.all,
    });
  }

  /** Reads everything anew and counts it. Never fails; only the run started last is shown. */
  async recount(changes: Partial<RangeChoice> = {}): Promise<void> {
    const isNewest = this.runs.start();
    this.change({ ...changes, isLoading: true });
    const { rangeKey, customStart, customEnd } = this.current();
    try {
      const [{ leads, isWhole }, followups] = await Promise.all([
        readLeadList({}, { waits: true }),
        readVisibleFollowups(),
      ]);
      if (!isNewest()) return;
      if (!isWhole) tellReadFailure();
      const figures = computeOutcallStats(
        leads,
        followups,
        resolveStatsRange(rangeKey, customStart, customEnd),
      );
      this.change({ figures, figuresLabel: rangeLabel(rangeKey, customStart, customEnd), isLoading: false });
    } catch (error) {
      console.error('[OutcallStats] Error:', error);
      if (isNewest()) this.change({ isLoading: false });
    }
  }

  leave(): void {
    this.runs.stop();
  }

  /** The range is not handed over: the list shows every lead of that kind. */
  async drillDown(filter: HandedLeadFilter, openList: () => void): Promise<void> {
    try {
      await handLeadFilter(filter);
      openList();
    } catch (error) {
      console.error('[OutcallStats] drill failed:', error);
    }
  }

  handleExport(): Promise<void> {
    const { figures, figuresLabel } = this.current();
    return shareReport(figures, figuresLabel);
  }
}
