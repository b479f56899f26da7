import { copyText } from '@/platform/clipboard';
import { showAlert } from '@/ui/dialogs';

/** Copies a text and confirms it in a dialog. Returns whether it worked; `quiet` hides the error dialog. */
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

/** Returns each label with its value, leaving out those without one. */
export const labelled = (facts: readonly (readonly [label: string, value: unknown])[]): string[] =>
  facts.filter(([, value]) => value).map(([label, value]) => `${label}${String(value)}`);
