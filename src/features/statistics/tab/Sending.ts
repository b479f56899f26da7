import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { copyText } from '@/platform/clipboard';
import { showAlert } from '@/ui/dialogs';
import { showToast } from '@/ui/feedback/toast';

import { type Figures, NOT_WHOLE } from '../counting/figures';
import { guardStatsExport } from '../export/guard';
import { exportSpreadsheet } from '../export/spreadsheet';
import { type Report, reportOf } from '../report/report';
import type { ReportCaptureProps } from '../report/ReportCapture';
import { shareReportImage } from '../report/shareReportImage';
import { buildShareText } from '../shareText';
import { dailyReport, weeklyReport } from '../shareText/workReports';

interface SendingState {
  isExporting: boolean;
  isSharing: boolean;
  /** Report that is being drawn, with the callbacks for its file; null when there is none. */
  picture: ReportCaptureProps | null;
}

/** Shares and exports the tab's figures. */
export class Sending extends Watched<SendingState> {
  private isPicturing = false;

  constructor(private readonly figures: () => Promise<Figures>) {
    super({ isExporting: false, isSharing: false, picture: null });
  }

  readonly handleShare = async (): Promise<void> => {
    if (this.current().isSharing) return;
    this.change({ isSharing: true });
    try {
      const { text, isCompact } = await buildShareText(await this.figures());
      const done = isCompact ? '简约工作汇总已复制到剪贴板' : '统计已复制到剪贴板';
      await copyText(text).then(
        () => showToast({ kind: 'success', title: '分享成功', text: done }),
        () => undefined,
      );
    } catch (error) {
      showToast({ kind: 'error', title: reasonOf(error) });
    }
    this.change({ isSharing: false });
  };

  readonly handleExport = async (kind: string): Promise<void> => {
    if (this.current().isExporting) return;
    this.change({ isExporting: true });
    await exporting('Failed to export:', async () => exportSpreadsheet(kind, await this.figures()));
    this.change({ isExporting: false });
  };

  readonly exportAsImage = async (): Promise<void> => {
    if (this.isPicturing) return;
    this.isPicturing = true;
    await exporting('导出图片失败:', async () => {
      const figures = await this.figures();
      if (!figures.isWhole) throw new Error(NOT_WHOLE);
      const report = reportOf(figures, await figures.sources.describePeople());
      await shareReportImage(await this.draw(report));
    });
    this.isPicturing = false;
  };

  private draw(report: Report): Promise<string> {
    return new Promise<string>((onCaptured, onFailure) =>
      this.change({ picture: { report, onCaptured, onFailure } }),
    ).finally(() => this.change({ picture: null }));
  }

  /** Offered to screens; none calls these two. */
  readonly generateDailyReport = (): Promise<void> => this.copyReport('日报', dailyReport);
  readonly generateWeeklyReport = (): Promise<void> => this.copyReport('周报', weeklyReport);

  private async copyReport(name: string, build: (figures: Figures) => Promise<string>): Promise<void> {
    await copyText(await build(await this.figures()));
    showAlert(`${name}已复制`, `工作${name}已复制到剪贴板，可直接粘贴发送`);
  }
}

/** Runs an export if it is allowed. Shows errors to the user instead of throwing. */
async function exporting(logged: string, work: () => Promise<void>): Promise<void> {
  try {
    if (await guardStatsExport()) await work();
  } catch (error) {
    console.error(logged, error);
    showAlert('导出失败', reasonOf(error));
  }
}
