import { Watched } from '@/core/lib/Watched';
import { showAlert } from '@/ui/dialogs';

import {
  DEFAULT_SHARE_SETTINGS,
  readShareSettings,
  type ShareSettings,
  writeShareSettings,
} from '../shareSettings';
import { customShareText, storeShareTemplate } from '../shareTemplate';
import { startingTemplate } from './sampleText';

const LIMITS = { maxWidth: [200, 800], fontSize: [10, 24] } as const;

export type SizeField = keyof typeof LIMITS;

/** Parses a typed size and keeps it within the limits. Returns the default when it isn't a number. */
export function sizeIn(text: string, field: SizeField): number {
  const [least, most] = LIMITS[field];
  return Math.min(most, Math.max(least, Number.parseInt(text, 10) || DEFAULT_SHARE_SETTINGS[field]));
}

export interface ShareFormState {
  settings: ShareSettings;
  /** Null when there is no template and the sample is shown; empty when the user has cleared the text. */
  template: string | null;
  isChanged: boolean;
}

const ignore = () => undefined;

/** State of the share settings screen. Settings are stored at once, the template on "保存" or on leaving. */
export class ShareForm extends Watched<ShareFormState> {
  /**
   * Null until the user types, so that leaving neither stores an unedited text nor removes one that couldn't be
   * read.
   */
  private edited: string | null = null;

  constructor() {
    super({ settings: DEFAULT_SHARE_SETTINGS, template: null, isChanged: false });
  }

  async loadSettings(): Promise<void> {
    try {
      this.change({ settings: await readShareSettings() });
    } catch (error) {
      console.error('Failed to load share settings:', error);
    }
  }

  async loadTemplate(): Promise<void> {
    try {
      this.change({ template: (await customShareText.readStrict()) || null });
      this.edited = null;
    } catch (error) {
      console.error('Failed to load custom share text:', error);
    }
  }

  readonly updateSetting = <Field extends keyof ShareSettings>(
    field: Field,
    value: ShareSettings[Field],
  ): void => {
    const settings = { ...this.current().settings, [field]: value };
    this.change({ settings, isChanged: true });
    writeShareSettings(settings).catch(ignore);
  };

  /**
   * Called when the user taps the text box. Replaces the sample with a template that has variables instead of
   * sample values.
   */
  readonly beginTemplate = (): void => {
    const { template, settings } = this.current();
    if (template === null) this.change({ template: startingTemplate(settings) });
  };

  readonly editTemplate = (template: string): void => {
    this.edited = template;
    this.change({ template, isChanged: true });
  };

  readonly insertVariable = (variable: string): void =>
    this.editTemplate((this.current().template ?? '') + variable);

  readonly removeTemplate = (): void => {
    this.edited = '';
    this.change({ template: null, isChanged: true });
    customShareText.remove().catch(ignore);
  };

  /**
   * Removes the template and shows the default settings. The stored settings stay until "保存" or the next
   * change, in case the tap was a mistake.
   */
  readonly reset = (): void => {
    this.change({ settings: DEFAULT_SHARE_SETTINGS });
    this.removeTemplate();
  };

  readonly saveSettings = async (): Promise<void> => {
    try {
      await writeShareSettings(this.current().settings);
      await this.storeTemplate();
      this.change({ isChanged: false });
      showAlert('成功', '分享设置已保存');
    } catch {
      showAlert('错误', '保存设置失败');
    }
  };

  readonly leave = (): Promise<void> => this.storeTemplate().catch(ignore);

  /**
   * Stores the template before the full-screen editor opens, which starts with the stored one. Returns false
   * when that failed.
   */
  readonly storeTemplateForEditor = (): Promise<boolean> =>
    this.storeTemplate().then(
      () => true,
      () => {
        showAlert('错误', '保存设置失败');
        return false;
      },
    );

  private async storeTemplate(): Promise<void> {
    if (this.edited !== null) await storeShareTemplate(this.edited);
  }
}
