import { copyText } from '@/platform/clipboard';
import { showAlert } from '@/ui/dialogs';

/** Puts a text on the clipboard and says so in a dialog; tells whether it is there. `quiet` says nothing of a failure. */
export async function copyAndSay(text: string, message: string, { quiet = false } = {}): Promise<boolean> {
  try {
    await copyText(text);
    showAlert('已复制', message);
    return true;
  } catch {
    if (!quiet) showAlert('复制失败', '请稍后重试');
    return false;
  }
}

/** Each label with its value, those without one left out. */
export const labelled = (facts: readonly (readonly [label: string, value: unknown])[]): string[] =>
  facts.filter(([, value]) => value).map(([label, value]) => `${label}${String(value)}`);
