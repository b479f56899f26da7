/**
 * A file that cannot be taken as a table. `notUtf8`: a text in another encoding, as office programs often save CSV.
 * `unreadable`: empty, cut off, protected by a password, or no table at all. The message is fit for the user.
 */
export class SpreadsheetRefusal extends Error {
  constructor(
    readonly reason: 'notUtf8' | 'unreadable',
    cause?: unknown,
  ) {
    super(reason === 'notUtf8' ? `文件编码无法识别${UTF8_ADVICE}` : '文件已损坏或不是表格', { cause });
  }
}

const UTF8_ADVICE = '（CSV 请用 UTF-8 编码另存）';

/** To be put behind a screen's own text for a failed import; empty unless the encoding was the reason. */
export const encodingAdvice = (error: unknown): string =>
  error instanceof SpreadsheetRefusal && error.reason === 'notUtf8' ? UTF8_ADVICE : '';
