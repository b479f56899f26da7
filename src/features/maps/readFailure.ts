import { showToast } from '@/ui/feedback/toast';

/** What a map was to show could not be read; what it shows stays. */
export const tellReadFailure = (text = '网络异常'): void =>
  showToast({ kind: 'error', title: '读取失败', text });
