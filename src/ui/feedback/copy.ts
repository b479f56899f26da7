import { copyText } from '@/platform/clipboard';
import { showToast } from './toast';

/** Puts a text on the clipboard and says so. */
export async function copyWithToast(text: string, done = '已复制', detail?: string): Promise<void> {
  try {
    await copyText(text);
    showToast({ kind: 'success', title: done, text: detail, duration: 1500 });
  } catch {
    showToast({ kind: 'error', title: '复制失败' });
  }
}
