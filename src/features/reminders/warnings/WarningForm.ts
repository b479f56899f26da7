import { reasonOf } from '@/core/lib/errors';
import { Watched } from '@/core/lib/Watched';
import { showAlert, showConfirm } from '@/ui/dialogs';

import {
  DEFAULT_WARNING_CONFIG,
  loadWarningConfig,
  saveWarningConfig,
  type WarningConfig,
} from './warningConfig';

interface State {
  config: WarningConfig;
  /**
   * Nothing can be edited until this is true: the loaded settings would overwrite it, and a save would store
   * the defaults.
   */
  isLoaded: boolean;
  isSaving: boolean;
  isJustSaved: boolean;
}

const SAVED_MARK_MS = 2000;

/** The warning settings while they are edited; nothing is stored before a save. */
export class WarningForm extends Watched<State> {
  private markTimer?: ReturnType<typeof setTimeout>;

  constructor() {
    super({ config: DEFAULT_WARNING_CONFIG, isLoaded: false, isSaving: false, isJustSaved: false });
  }

  async load(): Promise<void> {
    this.change({ config: await loadWarningConfig(), isLoaded: true });
  }

  edit(changes: Partial<WarningConfig>): void {
    this.change({ config: { ...this.current().config, ...changes }, isJustSaved: false });
  }

  readonly saveConfig = async (): Promise<void> => {
    if (this.current().isSaving) return;
    clearTimeout(this.markTimer);
    this.change({ isSaving: true, isJustSaved: false });
    try {
      await saveWarningConfig(this.current().config);
      this.change({ isJustSaved: true });
      this.markTimer = setTimeout(() => this.change({ isJustSaved: false }), SAVED_MARK_MS);
      showAlert('保存成功', '预警配置已更新');
    } catch (error) {
      console.error('保存预警配置失败:', error);
      showAlert('保存失败', reasonOf(error, '请重试'));
    } finally {
      this.change({ isSaving: false });
    }
  };

  readonly resetConfig = (): void =>
    showConfirm('恢复默认', '确定要恢复默认配置吗？', () => {
      this.edit(DEFAULT_WARNING_CONFIG);
      void this.saveConfig();
    });
}
