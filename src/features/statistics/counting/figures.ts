import type { ExportSettings } from '../settings/exportSettings';
import type { ShareSettings } from '../settings/shareSettings';
import type { VisitSpan } from './periods';
import type { Sources } from './sources';
import type { StatusStats } from './statusStats';
import type { VisitList } from './visitRows';

/** A list that came only in part makes no spreadsheet and no picture. */
export const NOT_WHOLE = '客户列表加载失败，请检查网络';

export interface SpanStats {
  /** By status the customers seen in the span; as signed those whose contract is dated in it, seen or not. */
  spanStats: StatusStats;
  /** The customers entered in it. */
  added: number;
}

/** What the tab shows at one moment: all texts, pictures and spreadsheets are made from it. */
export interface Figures extends VisitList, SpanStats {
  span: VisitSpan;
  /** Of the tab's status period. */
  statusStats: StatusStats;
  shareSettings: ShareSettings;
  exportSettings: ExportSettings;
  /** False while they are only what the phone knows without the backend. */
  isWhole: boolean;
  sources: Sources;
}
