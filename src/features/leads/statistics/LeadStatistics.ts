import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';
import { readLeadList } from '@/records/leads';
import { readViewer } from '@/records/people/viewer';
import { showAlert } from '@/ui/dialogs';

import { readVisibleFollowups } from '../history/visibleFollowups';
import { leadTransferRefusal } from '../rules/dataRights';
import { type InitialLeadFilter, storeInitialFilter } from '../rules/handOff';
import { computeOutcallStats } from './outcallStats';
import { type RangeKey, rangeLabel, resolveStatsRange } from './ranges';
import { type CountedLeads, shareReport } from './report';

export interface RangeChoice {
  rangeKey: RangeKey;
  /** Days as YYYY-MM-DD, kept while another range is selected. */
  customStart: string;
  customEnd: string;
}

interface StatisticsState extends RangeChoice {
  isLoading: boolean;
  /** Null until counted, or if the leads couldn't be loaded. */
  counted: CountedLeads | null;
}

/** State of the lead statistics screen. */
export class LeadStatistics extends Watched<StatisticsState> {
  private readonly runs = newestLoad();
  private run: Promise<void> = Promise.resolve();

  constructor() {
    super({
      rangeKey: 'all',
      customStart: '',
      customEnd: '',
      isLoading: true,
      counted: null,
    });
  }

  /** Reloads and counts everything. Never fails; only the latest run is shown. */
  recount(changes: Partial<RangeChoice> = {}): Promise<void> {
    return (this.run = this.count(changes));
  }

  private async count(changes: Partial<RangeChoice>): Promise<void> {
    const isNewest = this.runs.start();
    this.change({ ...changes, isLoading: true });
    const { rangeKey, customStart, customEnd } = this.current();
    try {
      const [{ leads, isWhole }, followups, me] = await Promise.all([
        readLeadList({}, { counts: true }),
        readVisibleFollowups(),
        readViewer(),
      ]);
      if (!isNewest()) return;
      const range = resolveStatsRange(rangeKey, customStart, customEnd);
      const stats = computeOutcallStats(leads, followups, range, me);
      const label = rangeLabel(rangeKey, customStart, customEnd);
      this.change({ counted: { stats, label, isWhole }, isLoading: false });
    } catch (error) {
      console.error('[OutcallStats] Error:', error);
      if (isNewest()) this.change({ counted: null, isLoading: false });
    }
  }

  leave(): void {
    this.runs.stop();
  }

  /** Opens the lead list with a filter, which doesn't include the date range. */
  async drillDown(filter: InitialLeadFilter, openList: () => void): Promise<void> {
    try {
      await storeInitialFilter(filter);
      openList();
    } catch (error) {
      console.error('[OutcallStats] drill failed:', error);
    }
  }

  /** Exports the statistics. If the first count is still running, waits for it. */
  async handleExport(): Promise<void> {
    if (!this.current().counted) await this.run;
    const { counted } = this.current();
    if (!counted?.isWhole) return showAlert('导出失败', '加载失败，请检查网络');
    const refusal = await leadTransferRefusal('export');
    if (refusal !== null) return showAlert('无法导出', refusal);
    await shareReport(counted);
  }
}
