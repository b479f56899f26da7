import { newestLoad } from '@/core/lib/async';
import { Watched } from '@/core/lib/Watched';

import { type LeadFollowups, loadLeadFollowups } from '../followups/leadFollowups';
import { type FollowupView, followupViews } from '../history/visibleFollowups';

interface HistoryState {
  /** Newest first. */
  entries: readonly FollowupView[];
  isReading: boolean;
  /** False when the backend hasn't answered: colleagues' follow-ups may be missing. */
  isWhole: boolean;
}

/** A lead's follow-ups: first those on this phone, then the backend's when they arrive. */
export class LeadHistory extends Watched<HistoryState> {
  private readonly loads = newestLoad();

  constructor() {
    super({ entries: [], isReading: true, isWhole: false });
  }

  /** Loads the follow-ups of a lead. Never fails. */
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
