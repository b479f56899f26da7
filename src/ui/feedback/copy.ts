import { copyText } from '@/platform/clipboard';
import { showToast } from './toast';

/** Copies a text to the clipboard and shows a toast. */
export async function copyWithToast(text: string, done = '已复制', detail?: string): Promise<void> {
  try {
    await copyText(text);
    showToast({ kind: 'success', title: done, text: detail, duration: 1500 });
  } catch {
    showToast({ kind: 'error', title: '复制失败' });
  }
}
