import type { Sent } from './forms';

type Outcome = Pick<Sent, 'isWaiting'>;

/** Tells that the backend has not heard of all of it yet. */
export const waitingLine = ({ isWaiting }: Outcome): string =>
  isWaiting ? '已保存在手机上，稍后自动上传' : '';

/** What a form says when it closes. */
export const savedText = (message: string, sent: Outcome): string =>
  [message, waitingLine(sent)].filter(Boolean).join('\n');
