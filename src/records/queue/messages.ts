import type { Sent } from './sender';

/** What a form says when it closes: the line below tells that the backend has not heard of all of it yet. */
export const savedText = (message: string, { isWaiting }: Pick<Sent, 'isWaiting'>): string =>
  isWaiting ? `${message}\n已保存在手机上，稍后自动上传` : message;
