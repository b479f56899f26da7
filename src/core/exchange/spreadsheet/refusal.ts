/**
 * A file that can't be read as a table. `notUtf8`: text in another encoding, as office programs often save CSV.
 * `unreadable`: empty, truncated, password-protected, or no table. The message can be shown to the user.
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

/** Returns advice to append to a screen's own error message; empty unless the encoding was the reason. */
export const encodingAdvice = (error: unknown): string =>
  error instanceof SpreadsheetRefusal && error.reason === 'notUtf8' ? UTF8_ADVICE : '';
