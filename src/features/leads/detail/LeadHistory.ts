import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';

import { type LeadFollowups, loadLeadFollowups } from '../followups/leadFollowups';
import { type FollowupView, followupViews } from '../history/visibleFollowups';

interface HistoryState {
  /** Newest first. */
  entries: readonly FollowupView[];
  isReading: boolean;
  /** False without the backend's answer: then colleagues may have made others. */
  isWhole: boolean;
}

/** What has been done for a lead: this phone's follow-ups at once, the backend's when they come. */
export class LeadHistory extends Watched<HistoryState> {
  private readonly loads = newestLoad();

  constructor() {
    super({ entries: [], isReading: true, isWhole: false });
  }

  /** Never fails. */
  async load(leadId: string): Promise<void> {
    const isNewest = this.loads.start();
    const show = ({ followups, isWhole }: LeadFollowups, isReading: boolean) => {
      if (isNewest())
        this.change({ entries: followupViews({ cached: followups, rows: [] }), isWhole, isReading });
    };
    try {
      const known = await loadLeadFollowups(leadId, { now: true });
      show(known, !known.isWhole);
      if (!known.isWhole) show(await loadLeadFollowups(leadId, { waits: true }), false);
    } catch (error) {
      console.warn('[LeadHistory]', error);
      if (isNewest()) this.change({ isWhole: false, isReading: false });
    }
  }

  readonly leave = (): void => this.loads.stop();
}
