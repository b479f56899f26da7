import type { ExportSettings } from '../settings/exportSettings';
import type { ShareSettings } from '../settings/shareSettings';
import type { VisitSpan } from './periods';
import type { Sources } from './sources';
import type { StatusStats } from './statusStats';
import type { VisitList } from './visitRows';

/** What the tab shows at one moment: all texts, pictures and spreadsheets are made from it. */
export interface Figures extends VisitList {
  span: VisitSpan;
  statusStats: StatusStats;
  shareSettings: ShareSettings;
  exportSettings: ExportSettings;
  sources: Sources;
}
