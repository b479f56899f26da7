import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

/** Asks whether to leave a form and discard its unsaved entries. */
export const askToLeave = ({ showConfirm }: Pick<AlertOperations, 'showConfirm'>): Promise<boolean> =>
  showConfirm('提示', '当前填写的内容尚未保存，是否放弃修改并返回？');
