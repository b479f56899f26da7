import { reasonOf } from '@/core/lib/errors';

/**
 * Returns the error's message if it was written for users, which means in Chinese (database errors are in
 * English); otherwise a general one.
 */
export function writtenReason(error: unknown): string {
  const reason = reasonOf(error);
  return /[\u4e00-\u9fff]/.test(reason) && reason !== '未知错误' ? reason : '保存失败，请重试';
}
