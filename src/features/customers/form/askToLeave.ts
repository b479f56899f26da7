import type { AlertOperations } from '@/ui/dialogs/AlertProvider';

/** Before a form is left with something in it that is stored nowhere. */
export const askToLeave = ({ showConfirm }: Pick<AlertOperations, 'showConfirm'>): Promise<boolean> =>
  showConfirm('提示', '当前填写的内容尚未保存，是否放弃修改并返回？');
