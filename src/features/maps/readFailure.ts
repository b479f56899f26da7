import { showToast } from '@/ui/feedback/toast';

/** Tells the user that data for a map couldn't be loaded. The map keeps what it shows. */
export const tellReadFailure = (text = '网络异常'): void =>
  showToast({ kind: 'error', title: '读取失败', text });
