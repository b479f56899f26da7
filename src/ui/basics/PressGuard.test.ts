import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { PressGuard } from './PressGuard';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('runs a double tap only once, and accepts the next press soon after', () => {
  const guard = new PressGuard();
  const action = vi.fn();
  guard.press(action);
  guard.press(action);
  expect(action).toHaveBeenCalledTimes(1);
  vi.runAllTimers();
  guard.press(action);
  expect(action).toHaveBeenCalledTimes(2);
});

it('ignores presses and shows a busy state while work runs, and recovers from a failure', async () => {
  const guard = new PressGuard();
  const busy: boolean[] = [];
  const saves: (() => void)[] = [];
  const save = vi.fn(() => new Promise<void>((resolve) => saves.push(resolve)));
  guard.press(save, undefined, (now) => busy.push(now));
  await vi.advanceTimersByTimeAsync(5000);
  guard.press(save);
  expect(save).toHaveBeenCalledOnce();
  expect(busy).toEqual([true]);
  saves[0]!();
  await vi.advanceTimersByTimeAsync(200);
  expect(busy).toEqual([true, false]);
  expect(() =>
    guard.press(() => {
      throw new Error('refused');
    }),
  ).toThrow('refused');
  await vi.advanceTimersByTimeAsync(200);
  guard.press(save);
  expect(save).toHaveBeenCalledTimes(2);
});

it('ignores presses until the screen with the button is back in focus', () => {
  const guard = new PressGuard();
  const open = vi.fn();
  let focused = true;
  let comeBack = () => {};
  const screen = {
    isFocused: () => focused,
    addListener: (_event: 'focus', listener: () => void) => {
      comeBack = listener;
      return () => {};
    },
  };
  guard.press(open, screen);
  focused = false;
  vi.runAllTimers();
  guard.press(open, screen);
  expect(open).toHaveBeenCalledOnce();
  comeBack();
  guard.press(open, screen);
  expect(open).toHaveBeenCalledTimes(2);
});
