const SIGNS =
  /网络请求失败|Failed to fetch|Network request failed|NetworkError|timeout|ETIMEDOUT|ECONNREFUSED|ECONNRESET|socket hang up/i;

/**
 * Tells whether an error means that the backend wasn't reached, so that the change can wait for the network.
 */
export function isNetworkError(error: unknown): boolean {
  const message = (error as { message?: unknown } | null | undefined)?.message;
  return SIGNS.test(String(message || error || ''));
}
