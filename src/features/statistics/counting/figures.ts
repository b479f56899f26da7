import type { ExportSettings } from '../settings/exportSettings';
import type { ShareSettings } from '../settings/shareSettings';
import type { VisitSpan } from './periods';
import type { Sources } from './sources';
import type { StatusStats } from './statusStats';
import type { VisitList } from './visitRows';

/** Error for an incomplete list, from which no spreadsheet or picture is made. */
export const NOT_WHOLE = '客户列表加载失败，请检查网络';

export interface SpanStats {
  /** Customers followed up in the span, by status. `signed` instead counts the contracts dated in the span. */
  spanStats: StatusStats;
  /** Number of customers created in the span. */
  added: number;
}

/** Snapshot of the tab's figures, from which all texts, pictures and spreadsheets are made. */
export interface Figures extends VisitList, SpanStats {
  span: VisitSpan;
  /** Counted for the tab's status period, not for `span`. */
  statusStats: StatusStats;
  shareSettings: ShareSettings;
  exportSettings: ExportSettings;
  /** False when the backend didn't answer and cached records were counted. */
  isWhole: boolean;
  sources: Sources;
}
