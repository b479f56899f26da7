import { Watched } from '@/core/lib/Watched';
import { isRefusal } from '@/records/base/requests';
import { updateFuelSettings } from '@/records/driving';
import { showAlert } from '@/ui/dialogs';

import type { TripList } from '../list/TripList';
import { sayFailed } from '../messages';
import { type SettingName, type SettingsForm, settingsFormOf, settingsOf } from './settingsForm';

interface SettingsEditorState {
  isOpen: boolean;
  form: SettingsForm;
  isSaving: boolean;
}

/** State of the settings sheet, whose form is filled again whenever the settings are loaded. */
export class SettingsEditor extends Watched<SettingsEditorState> {
  constructor(private readonly list: TripList) {
    let { settings } = list.current();
    super({ isOpen: false, form: settingsFormOf(settings), isSaving: false });
    list.subscribe(() => {
      if (list.current().settings === settings) return;
      settings = list.current().settings;
      this.change({ form: settingsFormOf(settings) });
    });
  }

  readonly open = (): void =>
    this.change({ isOpen: true, form: settingsFormOf(this.list.current().settings) });

  readonly close = (): void => this.change({ isOpen: false });

  type(name: SettingName, text: string): void {
    this.change({ form: { ...this.current().form, [name]: text } });
  }

  readonly handleSaveSettings = async (): Promise<void> => {
    const { form, isSaving } = this.current();
    if (isSaving) return;
    this.change({ isSaving: true });
    const { areSettingsOwn } = this.list.current();
    try {
      // Otherwise fields that the user didn't edit would replace the company's values with defaults.
      if (!areSettingsOwn) throw new Error('The stored settings have not been read');
      const settings = settingsOf(form);
      await updateFuelSettings(settings);
      this.list.takeSavedSettings(settings);
      this.close();
      void this.list.loadRecords();
      showAlert('成功', '设置已保存');
    } catch (error) {
      sayFailed('Failed to save settings:', error, isRefusal(error) ? error.message : '保存设置失败');
      if (!areSettingsOwn) await this.list.loadSettings();
    }
    this.change({ isSaving: false });
  };
}
