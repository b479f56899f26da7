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

/** The size that a typed text stands for. */
export function sizeIn(text: string, field: SizeField): number {
  const [least, most] = LIMITS[field];
  return Math.min(most, Math.max(least, Number.parseInt(text, 10) || DEFAULT_SHARE_SETTINGS[field]));
}

export interface ShareFormState {
  settings: ShareSettings;
  /** Null while none is in use and the sample shows; the user may have emptied it. */
  template: string | null;
  isChanged: boolean;
}

const unheard = () => undefined;

/** The share settings screen. A field is stored at once, the template by saving or by the header's way back. */
export class ShareForm extends Watched<ShareFormState> {
  /** Null until the user types: a text that was only looked at is not stored, one that could not be read not removed. */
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
    writeShareSettings(settings).catch(unheard);
  };

  /** A tap into the box puts the text to work on there, with variables in place of the sample's values. */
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
    customShareText.remove().catch(unheard);
  };

  /** A tap by mistake loses no settings: the stored ones stay until "保存" or the next change of a field. */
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

  readonly leave = (): Promise<void> => this.storeTemplate().catch(unheard);

  /** Before the full-screen editor opens, which begins with what is stored. False when that failed. */
  readonly handOver = (): Promise<boolean> =>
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
