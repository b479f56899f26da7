import type { Sent } from './forms';

type Outcome = Pick<Sent, 'isWaiting'>;

/** Returns a message if part of the save hasn't reached the backend yet, otherwise ''. */
export const waitingLine = ({ isWaiting }: Outcome): string =>
  isWaiting ? '已保存在手机上，稍后自动上传' : '';

/** Returns the message that a form shows when it closes. */
export const savedText = (message: string, sent: Outcome): string =>
  [message, waitingLine(sent)].filter(Boolean).join('\n');
