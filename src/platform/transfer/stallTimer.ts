/** A transfer that has moved nothing for this long is given up. */
const STALL_MS = 60_000;

export const STALLED = '网络长时间没有响应';
export const UNREACHABLE = '网络连接失败';

/**
 * Replaces the TypeError that `fetch` throws when the server can't be reached: its text is the browser's own.
 */
export const withUserMessage = (error: unknown): unknown =>
  error instanceof TypeError ? new Error(UNREACHABLE, { cause: error }) : error;

/** Calls `giveUp` when `moved` hasn't been called for too long. */
export function createStallTimer(giveUp: () => void): { moved: () => void; end: () => void } {
  let timer = setTimeout(giveUp, STALL_MS);
  const end = () => clearTimeout(timer);
  return {
    end,
    moved() {
      end();
      timer = setTimeout(giveUp, STALL_MS);
    },
  };
}
