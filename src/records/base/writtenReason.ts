import { reasonOf } from '@/core/lib/errors';

/** Why something was not saved, where that was written for the user; databases speak English. */
export function writtenReason(error: unknown): string {
  const reason = reasonOf(error);
  return /[\u4e00-\u9fff]/.test(reason) && reason !== '未知错误' ? reason : '保存失败，请重试';
}
