import type { ExportSettings } from '../settings/exportSettings';
import type { ShareSettings } from '../settings/shareSettings';
import type { VisitSpan } from './periods';
import type { Sources } from './sources';
import type { StatusStats } from './statusStats';
import type { VisitList } from './visitRows';

/** No file is made of a part. */
export const NOT_WHOLE = '客户列表加载失败，请检查网络';

export interface SpanStats {
  /** The customers followed up in the span by status, but those as signed whose contract is dated in it. */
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
