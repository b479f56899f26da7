import { Watched } from '@/core/lib/Watched';
import { type FilledForm, refilled } from '@/records/base/changes';
import { isRefusal } from '@/records/base/requests';
import { type FuelSettings, updateFuelSettings } from '@/records/driving';
import { showAlert } from '@/ui/dialogs';

import type { TripList } from '../list/TripList';
import { sayFailed } from '../messages';
import { type SettingName, type SettingsForm, settingsFormOf, settingsOf } from './settingsForm';

interface SettingsEditorState extends FilledForm<SettingsForm> {
  isOpen: boolean;
  isSaving: boolean;
}

function filledWith(settings: FuelSettings): FilledForm<SettingsForm> {
  const form = settingsFormOf(settings);
  return { form, baseline: form };
}

/** State of the settings sheet. Whenever the settings are loaded, fields that the user hasn't changed follow. */
export class SettingsEditor extends Watched<SettingsEditorState> {
  constructor(private readonly list: TripList) {
    let { settings } = list.current();
    super({ isOpen: false, isSaving: false, ...filledWith(settings) });
    list.subscribe(() => {
      if (list.current().settings === settings) return;
      settings = list.current().settings;
      this.change(refilled(this.current(), settingsFormOf(settings)));
    });
  }

  readonly open = (): void => this.change({ isOpen: true, ...filledWith(this.list.current().settings) });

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
      // Saving would replace the company's values with defaults, in all fields that the user didn't edit.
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
