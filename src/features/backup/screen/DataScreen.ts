import { Watched } from '@/core/lib/Watched';
import { getAppModeOr } from '@/core/session/connectionMode';
import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

import { countServerPhotos } from '../archive/onServer';
import type { ExportProgress } from '../archive/packing';
import { removeOlderCopies } from '../ownCopies';
import { addBackupRecord, type BackupRecord, getBackupHistory, type NewBackupRecord } from '../logs/history';

/** The groups of buttons; each does one thing at a time. */
export type Group = 'export' | 'import' | 'photoExport' | 'photoImport';

interface State {
  busy: Partial<Record<Group, boolean>>;
  progress: ExportProgress | null;
  history: readonly BackupRecord[];
  /** Time of the newest history entry, even if that is an import. */
  lastBackupTime: string | null;
  /** Known in the network edition only. */
  serverPhotoCount: number | null;
}

const DONE_SHOWN_MS = 1500;

/** State of the data screen. The operations behind its buttons continue when the screen is left. */
export class DataScreen extends Watched<State> {
  constructor(readonly alerts: Pick<AlertOperations, 'showWarning' | 'showConfirm'>) {
    super({ busy: {}, progress: null, history: [], lastBackupTime: null, serverPhotoCount: null });
  }

  async load(): Promise<void> {
    const count = async () => {
      if ((await getAppModeOr('network')) === 'network')
        this.change({ serverPhotoCount: await countServerPhotos() });
    };
    await Promise.all([this.reloadHistory(), count()]);
  }

  async reloadHistory(): Promise<void> {
    const history = await getBackupHistory();
    this.change({ history, lastBackupTime: history[0]?.timestamp ?? this.current().lastBackupTime });
  }

  async addToHistory(record: Omit<NewBackupRecord, 'timestamp'>): Promise<void> {
    await addBackupRecord({ ...record, timestamp: new Date().toISOString() });
    await this.reloadHistory();
  }

  forgetLastBackup(): void {
    this.change({ lastBackupTime: null });
  }

  /** Shows the group's buttons as busy during the work. Does nothing if the group is busy already. */
  async whileBusy(
    group: Group,
    work: () => Promise<void>,
    onFailure: (error: unknown) => void,
  ): Promise<void> {
    if (this.current().busy[group]) return;
    const mark = (isBusy: boolean) => this.change({ busy: { ...this.current().busy, [group]: isBusy } });
    mark(true);
    try {
      await work();
    } catch (error) {
      if (group === 'export') this.showProgress(null);
      onFailure(error);
    } finally {
      if (group === 'export' || group === 'photoExport') await removeOlderCopies();
      mark(false);
    }
  }

  readonly showProgress = (progress: ExportProgress | null): void => this.change({ progress });

  report(current: number, stage: string): void {
    this.showProgress({ current, total: 100, stage });
  }

  /** Shows a full progress bar for a moment, unless the next export has begun. */
  reportDone(): void {
    this.report(100, '导出完成！');
    const { progress } = this.current();
    setTimeout(() => this.current().progress === progress && this.showProgress(null), DONE_SHOWN_MS);
  }
}
